/*
 * Draws one invoice as a card that is a single button, from texts that the caller has already
 * worded and formatted. Only the status code is interpreted here: it picks a colour and an icon,
 * while the words beside them come separately as `statusLabel`. The lookup is exported, so that
 * other views can show a status with the same look.
 */
import Block from '@mui/icons-material/Block'
import CheckCircleOutlined from '@mui/icons-material/CheckCircleOutlined'
import ElectricMeterOutlined from '@mui/icons-material/ElectricMeterOutlined'
import EventAvailable from '@mui/icons-material/EventAvailable'
import MarkChatReadOutlined from '@mui/icons-material/MarkChatReadOutlined'
import OutboxOutlined from '@mui/icons-material/OutboxOutlined'
import TaskAlt from '@mui/icons-material/TaskAlt'
import Timelapse from '@mui/icons-material/Timelapse'
import WarningAmberRounded from '@mui/icons-material/WarningAmberRounded'
import { Box, Card, CardActionArea, type SvgIcon, Typography } from '@mui/material'
import { unbroken } from './unbroken'

/**
 * Colours are palette paths that `sx` resolves, so they follow the theme. Several codes share a
 * colour, such as READY and PAID, and only the icon and label tell them apart.
 */
const statusLooks: Record<string, { color: string; icon: typeof SvgIcon }> = {
  READY: { color: 'success.main', icon: TaskAlt },
  WAITING: { color: 'info.main', icon: ElectricMeterOutlined },
  CHECK: { color: 'warning.main', icon: WarningAmberRounded },
  ISSUED: { color: 'primary.main', icon: OutboxOutlined },
  SENT: { color: 'primary.main', icon: MarkChatReadOutlined },
  PART: { color: 'warning.main', icon: Timelapse },
  PAID: { color: 'success.main', icon: CheckCircleOutlined },
  PREPAID: { color: 'info.main', icon: EventAvailable },
}

/**
 * A code without an entry gets a grey Block icon instead of failing, so a new status needs a line
 * in the table to stand out.
 */
export const invoiceStatusLook = (status: string) =>
  statusLooks[status] ?? { color: 'text.secondary', icon: Block }

interface InvoiceCardProps {
  title: string
  subtitle: string
  status: string
  statusLabel: string
  amountText: string
  /**
   * Stands smaller below the main amount; left out or empty, it takes no line.
   */
  secondAmountText?: string
  lateText?: string
  /**
   * Each text is also the React key of its line, so the same warning must not come twice on one
   * card.
   */
  warnings?: readonly string[]
  onClick: () => void
  testId?: string
}

/**
 * The amount drops below the title once both bases and the gap no longer fit side by side. With
 * letters of 16px and a spacing of 8px that is 120 + 80 + 8 = 208px inside the padding; with
 * letters twice as large it is already 408px. An amount wider than its base wraps sooner.
 */
export function InvoiceCard(invoice: InvoiceCardProps) {
  const { color, icon: StatusIcon } = invoiceStatusLook(invoice.status)
  return (
    <Card sx={{ borderRadius: 1 }}>
      <CardActionArea
        onClick={invoice.onClick}
        data-testid={invoice.testId}
        sx={{
          minHeight: 64,
          p: 1.5,
          display: 'flex',
          flexWrap: 'wrap', // with large letters the amount comes below
          alignItems: 'flex-start',
          gap: 1,
        }}
      >
        <Box sx={{ flex: '3 1 7.5rem', minWidth: 0 }}>
          <Typography sx={{ fontWeight: 600 }}>{invoice.title}</Typography>
          <Typography variant="body2" color="textSecondary">
            {unbroken(invoice.subtitle)}
          </Typography>
          <Box sx={{ display: 'flex', flexWrap: 'wrap', columnGap: 1, rowGap: 0.5, mt: 0.5 }}>
            <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.5, color }}>
              <StatusIcon sx={{ fontSize: 18 }} />
              <Typography variant="body2" sx={{ fontWeight: 600 }}>
                {invoice.statusLabel}
              </Typography>
            </Box>
            {invoice.lateText && (
              <Typography variant="body2" color="error" sx={{ fontWeight: 600 }}>
                {invoice.lateText}
              </Typography>
            )}
          </Box>
          {invoice.warnings?.map((warning) => (
            <Box key={warning} sx={{ display: 'flex', alignItems: 'center', gap: 0.5, mt: 0.5 }}>
              <WarningAmberRounded color="error" sx={{ fontSize: 16 }} />
              <Typography variant="body2">{unbroken(warning)}</Typography>
            </Box>
          ))}
        </Box>
        <Box sx={{ flex: '2 1 5rem', textAlign: 'right', fontVariantNumeric: 'tabular-nums' }}>
          <Typography sx={{ fontWeight: 700 }}>{invoice.amountText}</Typography>
          {invoice.secondAmountText && (
            <Typography variant="body2">{invoice.secondAmountText}</Typography>
          )}
        </Box>
      </CardActionArea>
    </Card>
  )
}
