/*
 * Lists the scheduled checks of a facility and opens one of two dialogs: `TaskDialog` to edit or
 * add a task, `CheckDialog` to do a check now. Two separate states say which dialog is open and
 * for what. Managing and operating are separate permissions, so a person may be able to do a check
 * without being able to change its schedule, or the reverse.
 */
import Add from '@mui/icons-material/Add'
import Check from '@mui/icons-material/Check'
import EventBusyOutlined from '@mui/icons-material/EventBusyOutlined'
import EventRepeatOutlined from '@mui/icons-material/EventRepeatOutlined'
import { Box, Button, Card } from '@mui/material'
import { useState } from 'react'
import { ListRow } from '../../../ui/ListRow'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { FacilityPage, FacilityTaskRow } from '../facility-page'
import { CheckDialog } from './CheckDialog'
import { TaskDialog } from './TaskDialog'

/**
 * Stands in `editedId` for a task that doesn't exist yet. It must differ from every real task id:
 * the lookup below then finds nothing, and `TaskDialog` takes the undefined task as a new one.
 */
const NEW = 'new'

/** The checks that a facility needs regularly. */
export function FacilityTasks({ id, page }: { id: string; page: FacilityPage }) {
  const { tasks, schedules, canManage, canOperate } = page
  // An id and not the row, so that the "add" row can use the same state through `NEW`. Undefined
  // means closed.
  const [editedId, setEditedId] = useState<string>()
  // The row itself, since `CheckDialog` needs its title and whether a photo is required, and there
  // is no "new" case here.
  const [checked, setChecked] = useState<FacilityTaskRow>()
  // The text and the button share a wrapping line: the text asks for at least about 10rem, and
  // where both don't fit, the button moves below it. A task already done today keeps its button,
  // but disabled and with another label.
  return (
    <>
      <PaddedSectionTitle>Tugas cek terjadwal</PaddedSectionTitle>
      <Card>
        {tasks.map((task) => (
          <Box
            key={task.id}
            sx={{ display: 'flex', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'end' }}
          >
            <Box sx={{ flex: '1 1 10rem' }}>
              <ListRow
                inItem
                icon={task.isActive ? EventRepeatOutlined : EventBusyOutlined}
                title={task.title}
                details={task.details}
                {...(canManage && { onClick: () => setEditedId(task.id) })}
                trailing={null}
                testId={`ftask-${task.id}`}
              />
            </Box>
            {canOperate && (
              <Button
                startIcon={<Check />}
                disabled={task.isDoneToday}
                onClick={() => setChecked(task)}
                data-testid={`ftask-check-${task.id}`}
                sx={{ mr: 1, flexShrink: 0 }}
              >
                {task.isDoneToday ? 'Sudah dicek' : 'Cek sekarang'}
              </Button>
            )}
          </Box>
        ))}
        {canManage && (
          <ListRow
            inItem
            icon={Add}
            title="Tambah tugas cek"
            onClick={() => setEditedId(NEW)}
            trailing={null}
            testId="ftask-add"
          />
        )}
      </Card>
      {editedId && (
        <TaskDialog
          facilityId={id}
          schedules={schedules}
          task={tasks.find((task) => task.id === editedId)}
          onClose={() => setEditedId(undefined)}
        />
      )}
      {checked && (
        <CheckDialog
          taskId={checked.id}
          title={checked.title}
          photoRequired={checked.photoRequired}
          onClose={() => setChecked(undefined)}
        />
      )}
    </>
  )
}
