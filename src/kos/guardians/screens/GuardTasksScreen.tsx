/*
 * Shows the guard's tasks as a page of their own, or a message when there are none.
 */
import { Stack } from '@mui/material'
import { gateTexts } from '../../../catalog/gate-texts'
import { useCore } from '../../../ui/core'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { GuardTasks } from './GuardTasks'

export function Component() {
  // The whole query goes to Loaded, which hands over the list, so the check for an empty one needs
  // no case for missing data.
  const tasks = useCore((core) => core.guardians.tasks)
  return (
    <Page title={gateTexts.tasks} width={720}>
      <Loaded from={tasks}>
        {(list) =>
          list.length === 0 ? (
            <EmptyMessage>{gateTexts.taskEmpty}</EmptyMessage>
          ) : (
            <Stack spacing={1.5} data-testid="tasks-screen">
              <GuardTasks tasks={list} />
            </Stack>
          )
        }
      </Loaded>
    </Page>
  )
}
