/*
 * Tells the user after submitting whether the report was sent or is stored until there is
 * internet. The report's number decides this: with one, the sheet shows it and offers to copy it;
 * with null, it speaks of sending later. Who can follow the report also gets a button that leads
 * to it.
 */
import CheckCircleOutlined from '@mui/icons-material/CheckCircleOutlined'
import ScheduleOutlined from '@mui/icons-material/ScheduleOutlined'
import { Box, Button, Stack, Typography } from '@mui/material'
import { useNavigate } from 'react-router'
import { BottomSheet } from '../../../ui/BottomSheet'
import { showSnack } from '../../../ui/snackbar'
import { SupportHours } from './SupportHours'
import { supportPaths } from './support-paths'

interface ReportDoneSheetProps {
  /**
   * The client id is there in both cases and serves as the key of the report's page while number
   * is null.
   */
  report: { clientId: string; number: string | null }
  /** Nobody is signed in who could look at it. */
  canFollow: boolean
  onClose: () => void
}

export function ReportDoneSheet({
  report: { clientId, number },
  canFollow,
  onClose,
}: ReportDoneSheetProps) {
  // Opening the report replaces the current history entry, so going back from it doesn't lead to
  // this sheet again.
  const navigate = useNavigate()
  const Icon = number ? CheckCircleOutlined : ScheduleOutlined
  const copy = async (text: string) => {
    // Awaited, so the message about the copied number doesn't appear if the clipboard refuses.
    await navigator.clipboard.writeText(text)
    showSnack('Nomor tiket disalin.')
  }
  return (
    <BottomSheet title="Lapor kendala" onClose={onClose}>
      <Stack spacing={2} sx={{ p: 2 }}>
        <Box sx={{ display: 'flex', gap: 1.5, alignItems: 'center' }}>
          <Icon color="primary" />
          <Typography data-testid="support-done-text">
            {number
              ? `Laporan terkirim. Nomor tiket ${number}.`
              : 'Tersimpan, akan terkirim otomatis saat internet tersambung.'}
          </Typography>
        </Box>
        <SupportHours />
        {canFollow && (
          <Button
            variant="contained"
            onClick={() => navigate(supportPaths.report(number ?? clientId), { replace: true })}
            data-testid="support-done-view"
          >
            Lihat laporan
          </Button>
        )}
        {number && (
          <Button variant="outlined" onClick={() => copy(number)} data-testid="support-done-copy">
            Salin nomor
          </Button>
        )}
      </Stack>
    </BottomSheet>
  )
}
