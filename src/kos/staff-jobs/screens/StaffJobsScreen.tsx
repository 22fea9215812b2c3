/*
 * Shows one card per person and sends each change straight back through setRights. Component waits
 * for the list in Loaded and passes each entry to PersonCard, which keeps no state of its own:
 * chips and switches show what the page last returned.
 */
import { Card, Stack, Typography } from '@mui/material'
import { asOptions, moduleCatalog } from '../../../catalog/module-catalog'
import { SwitchRow } from '../../../ui/choice-rows'
import { useAction, useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page } from '../../../ui/Page'
import type { StaffJobsPage } from '../staff-jobs-page'

const jobs = asOptions(moduleCatalog.kos.staffJobs)
const { staffTitle, staffHint } = moduleCatalog.kos.gate.texts

export function Component() {
  const page = useCore((core) => core.staffJobs.page)
  return (
    <Page title="Jabatan petugas">
      <Loaded from={page}>
        {(people) => (
          <Stack spacing={2}>
            <Typography color="textSecondary">
              Jabatan menentukan beranda petugas. Izin tetap mengikuti peran di Pengaturan → Staf &
              PIN.
            </Typography>
            {people.map((person) => (
              <PersonCard key={person.id} {...person} />
            ))}
          </Stack>
        )}
      </Loaded>
    </Page>
  )
}

function PersonCard(person: StaffJobsPage[number]) {
  const { id, name, job, details, packages, packagesHint, gate } = person
  // Each control sends one key, such as { gate: false }, and setStaffRights merges it over what is
  // stored. Sending all shown values would store defaults as choices, and the gate right would
  // then no longer follow a change of job.
  const { run: setRights } = useAction((core) => core.staffJobs.setRights)
  const testId = `staff-${id}`
  // Who has no job, such as an owner, gets no chips but still both switches. The parcel switch
  // stays usable when the job overrules it; packagesHint then says that it has no effect.
  return (
    <Card sx={{ px: 2, py: 1.5 }} data-testid={testId}>
      <Typography variant="subtitle1" component="h2" sx={{ fontWeight: 600 }}>
        {name}
      </Typography>
      <Typography variant="body2" color="textSecondary" sx={{ pb: 1 }}>
        {details}
      </Typography>
      {job && (
        <OptionChips
          options={jobs}
          value={job}
          onChange={(job) => setRights(id, { job })}
          testId={testId}
        />
      )}
      <Stack sx={{ pt: 0.5 }}>
        <SwitchRow
          label="Terima paket dari kurir"
          hint={packagesHint}
          checked={packages}
          onChange={(packages) => setRights(id, { packages })}
          testId={`${testId}-packages`}
        />
        <SwitchRow
          label={staffTitle}
          hint={staffHint}
          checked={gate}
          onChange={(gate) => setRights(id, { gate })}
          testId={`${testId}-gate`}
        />
      </Stack>
    </Card>
  )
}
