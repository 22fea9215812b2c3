/*
 * Shows the counts of the gate book for a chosen period: the totals, the export for whoever may
 * have it, and one line for each day with records. The core returns finished texts, so this screen
 * decides on layout alone. A null result means the person may not see the report and leads to a
 * message instead of an error.
 */
import LockOutlined from '@mui/icons-material/LockOutlined'
import MenuBookOutlined from '@mui/icons-material/MenuBookOutlined'
import TableChartOutlined from '@mui/icons-material/TableChartOutlined'
import { Button, Card, List, Stack, Typography } from '@mui/material'
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { gateTexts } from '../../../catalog/gate-texts'
import { coreQuery, useCoreClient } from '../../../ui/core'
import { useDelivery } from '../../../ui/delivery'
import { FilterBar } from '../../../ui/FilterBar'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import type { GateReportView } from '../gate-report-view'

export function Component() {
  // Undefined until someone chooses. The core then takes its usual period, and the bar marks the
  // one that came back with the report.
  const [days, setDays] = useState<number>()
  const call = useCoreClient().gateLog.report
  // The period before stays until the next one is counted.
  const report = useQuery({ ...coreQuery(call, days), placeholderData: keepPreviousData })
  return (
    <Page title={gateTexts.reportTitle} width={720}>
      <Loaded from={report}>
        {(view) =>
          view ? (
            <>
              <FilterBar
                options={view.periods}
                value={days ?? view.days}
                onChange={setDays}
                testId="gate-report"
              />
              <Stack
                spacing={2}
                aria-busy={report.isPlaceholderData}
                sx={{ opacity: report.isPlaceholderData ? 0.5 : 1 }}
              >
                <Report view={view} />
              </Stack>
            </>
          ) : (
            <EmptyMessage icon={LockOutlined}>
              Laporan Buku Keluar Masuk hanya untuk Pemilik dan Pengelola.
            </EmptyMessage>
          )
        }
      </Loaded>
    </Page>
  )
}

/**
 * The first total names the period and is therefore bold. The texts can serve as keys because each
 * line has its own wording. Days without records are missing from the rows, so an empty list means
 * that nothing was recorded in the whole period.
 */
const Report = ({ view }: { view: GateReportView }) => (
  <>
    <Typography variant="body2" color="textSecondary">
      {view.limitText}
    </Typography>
    <Card sx={{ p: 2 }} data-testid="gate-report-total">
      {view.building && (
        <Typography variant="subtitle1" component="h2">
          {view.building}
        </Typography>
      )}
      {view.totals.map((text, index) => (
        <Typography
          key={text}
          variant="body2"
          sx={{ fontWeight: index === 0 ? 700 : 400, py: 0.25 }}
        >
          {text}
        </Typography>
      ))}
    </Card>
    {view.canExport && <ExportButton {...view} />}
    {view.rows.length === 0 ? (
      <EmptyMessage icon={MenuBookOutlined}>Belum ada catatan di periode ini.</EmptyMessage>
    ) : (
      <Card>
        <List>
          {view.rows.map(({ day, title, details }) => (
            <ListRow key={day} title={title} details={details} testId={`gate-report-day-${day}`} />
          ))}
        </List>
      </Card>
    )}
  </>
)

/**
 * Takes the dates from the report on display, not from the choice in the bar. While another period
 * is still loading, the file therefore covers what can be read on the screen. The button is
 * disabled while an export is running.
 */
function ExportButton({ from, to }: GateReportView) {
  const xlsx = useDelivery((core) => core.gateLog.xlsx)
  return (
    <div>
      <Button
        fullWidth
        variant="outlined"
        startIcon={<TableChartOutlined />}
        disabled={xlsx.busy}
        onClick={() => xlsx.run({ from, to })}
        data-testid="gate-report-export"
      >
        {gateTexts.reportExport}
      </Button>
      <Typography variant="body2" color="textSecondary" sx={{ pt: 1 }}>
        {gateTexts.reportExportHint}
      </Typography>
    </div>
  )
}
