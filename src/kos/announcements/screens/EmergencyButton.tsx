/*
 * Leads from the red button to the last look before an emergency is sent. One state holds the
 * step: undefined is closed, 'what' shows the sheet of templates, and a template shows the dialog
 * for it. Picking a template puts it in the place of 'what', so the sheet gives way to the dialog
 * and the two are not open together. The sending itself is left to EmergencyDialog.
 */
import CrisisAlert from '@mui/icons-material/CrisisAlert'
import EditOutlined from '@mui/icons-material/EditOutlined'
import WarningAmberOutlined from '@mui/icons-material/WarningAmberOutlined'
import { Button, Drawer, List, ListItemIcon, Typography } from '@mui/material'
import { useState } from 'react'
import { useBackToClose } from '../../../ui/back-to-close'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import type { EmergencyTemplate } from '../emergencies'
import { EmergencyDialog } from './EmergencyDialog'

/** Three taps warn the whole house: this one, what happened, and the last look. */
export function EmergencyButton() {
  const [asked, setAsked] = useState<'what' | EmergencyTemplate>()
  // Serves the sheet and the dialog alike: cancelling the dialog ends everything and does not lead
  // back to the sheet.
  const close = () => setAsked(undefined)
  // The dialog gets no building, so what is sent from here goes to everybody, as the title of the
  // sheet says.
  return (
    <>
      <Button
        fullWidth
        variant="contained"
        color="error"
        startIcon={<CrisisAlert />}
        onClick={() => setAsked('what')}
        sx={{ minHeight: 56 }}
        data-testid="emergency-button"
      >
        Darurat
      </Button>
      {asked === 'what' && <EmergencyTemplateSheet onPick={setAsked} onClose={close} />}
      {asked && asked !== 'what' && <EmergencyDialog template={asked} onClose={close} />}
    </>
  )
}

interface EmergencyTemplateSheetProps {
  onPick: (template: EmergencyTemplate) => void
  onClose: () => void
}

function EmergencyTemplateSheet({ onPick, onClose }: EmergencyTemplateSheetProps) {
  // The sheet is mounted only while it is open, so the templates are asked for when somebody opens
  // it.
  const templates = useCore((core) => core.announcements.emergencyTemplates)
  // Always true for the same reason: being mounted means being open.
  useBackToClose(true, onClose)
  // Used twice, as the visible heading and as the label of the drawer for screen readers.
  const title = 'Kirim DARURAT ke semua penghuni'
  // The last row leaves for the form with the level already set to DARURAT, for what no template
  // covers.
  return (
    <Drawer anchor="bottom" open onClose={onClose} slotProps={{ paper: { 'aria-label': title } }}>
      <Typography variant="subtitle1" component="h2" sx={{ fontWeight: 700, px: 2, pt: 2 }}>
        {title}
      </Typography>
      <Loaded from={templates}>
        {(known) => (
          <List sx={{ pb: 2 }}>
            {known.map((template) => (
              <ListRow
                key={template.code}
                leading={
                  <ListItemIcon>
                    <WarningAmberOutlined color="error" />
                  </ListItemIcon>
                }
                title={template.title}
                onClick={() => onPick(template)}
                trailing={null}
                testId={`emergency-tpl-${template.code}`}
              />
            ))}
            <ListRow
              icon={EditOutlined}
              title="Tulis sendiri"
              to="/pengumuman/tulis?tingkat=DARURAT"
              testId="emergency-tpl-OTHER"
            />
          </List>
        )}
      </Loaded>
    </Drawer>
  )
}
