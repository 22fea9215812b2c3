/*
 * Shows the report of one month and lets one step through the months or send the report as PDF or
 * Excel. The chosen month is the only state: turning the page changes it, the query follows, and
 * the answer fills the tiles and tables. While an answer is on its way, the title already names
 * the new month and the old figures stay below it, dimmed.
 */
import ChevronLeft from '@mui/icons-material/ChevronLeft'
import ChevronRight from '@mui/icons-material/ChevronRight'
import PictureAsPdfOutlined from '@mui/icons-material/PictureAsPdfOutlined'
import TableChartOutlined from '@mui/icons-material/TableChartOutlined'
import { Box, IconButton, Stack, Typography } from '@mui/material'
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { coreQuery, useCoreClient } from '../../../ui/core'
import { useDelivery } from '../../../ui/delivery'
import { MoneyFigureCard } from '../../../ui/inputs'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { monthYearText } from '../../../values/days'
import type { ReportPage } from '../report-page'
import { shiftMonth } from '../shift-month'
import { ReportTableCard } from './ReportTableCard'

export function Component() {
  // Undefined until somebody turns the page. Until then the core picks the month, and its answer
  // tells which one it was.
  const [chosen, setChosen] = useState<string>()
  const call = useCoreClient().reports.month
  // The month before stays until the next one is there, so that the page keeps its place.
  const report = useQuery({ ...coreQuery(call, chosen), placeholderData: keepPreviousData })
  // The choice comes first, as the data may still be of the month before: after a step from March
  // to April this is April while the tables are still March. Before the first answer there is no
  // month, and so neither buttons nor title row.
  const month = chosen ?? report.data?.month
  return (
    <Page title="Laporan" width={960} actions={month && <ShareButtons month={month} />}>
      {month && <MonthRow month={month} onTurn={setChosen} />}
      <Loaded from={report}>
        {(page) => <Report page={page} isOld={report.isPlaceholderData} />}
      </Loaded>
    </Page>
  )
}

/**
 * Sends the month in the title, even while older figures are still shown. Each format has a busy
 * state of its own, so one can be made while the other is under way.
 */
function ShareButtons({ month }: { month: string }) {
  const pdf = useDelivery((core) => core.reports.pdf)
  const xlsx = useDelivery((core) => core.reports.xlsx)
  return (
    <>
      <IconButton
        aria-label="PDF"
        onClick={() => pdf.run(month)}
        disabled={pdf.busy}
        data-testid="report-pdf"
      >
        <PictureAsPdfOutlined />
      </IconButton>
      <IconButton
        aria-label="Excel"
        onClick={() => xlsx.run(month)}
        disabled={xlsx.busy}
        data-testid="report-xlsx"
      >
        <TableChartOutlined />
      </IconButton>
    </>
  )
}

/**
 * The month is written like "2026-12", and onTurn gets the finished neighbour of it, here
 * "2027-01" for a step forward.
 */
interface MonthRowProps {
  month: string
  onTurn: (month: string) => void
}

/** Tells at once where one is, however quickly somebody steps through the months. */
const MonthRow = ({ month, onTurn }: MonthRowProps) => (
  <Box sx={{ display: 'flex', alignItems: 'center', pb: 1.5 }}>
    <IconButton
      aria-label="Bulan sebelumnya"
      onClick={() => onTurn(shiftMonth(month, -1))}
      data-testid="report-prev"
    >
      <ChevronLeft />
    </IconButton>
    <Typography
      variant="h6"
      component="h2"
      aria-live="polite"
      sx={{ flex: 1, textAlign: 'center' }}
      data-testid="report-month"
    >
      {monthYearText(month)}
    </Typography>
    <IconButton
      aria-label="Bulan berikutnya"
      onClick={() => onTurn(shiftMonth(month, 1))}
      data-testid="report-next"
    >
      <ChevronRight />
    </IconButton>
  </Box>
)

/**
 * Figures of the month before are dimmed, and aria-busy tells the same to those who listen. Tiles
 * are keyed by their figure and tables by their title, so neither may occur twice on a page.
 */
const Report = ({ page, isOld }: { page: ReportPage; isOld: boolean }) => (
  <Stack spacing={1.5} aria-busy={isOld} sx={{ opacity: isOld ? 0.5 : 1 }}>
    {/* Two in a line, unless a sum is so large that it needs the whole. */}
    <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1, '& > *': { flex: '1 1 7.5rem' } }}>
      {page.tiles.map(({ figure, label, amount }) => (
        <div key={figure} data-testid={`report-figure-${figure}`}>
          <MoneyFigureCard label={label} amount={amount} />
        </div>
      ))}
    </Box>
    {page.tables.map((table) => (
      <ReportTableCard key={table.title} table={table} />
    ))}
  </Stack>
)
