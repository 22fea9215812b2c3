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
import type { ReportPage } from '../report-page'
import { ReportTableCard } from './ReportTableCard'

export function Component() {
  const [month, setMonth] = useState<string>()
  const call = useCoreClient().reports.month
  // The month before stays until the next one is there, so that the arrows keep their place.
  const report = useQuery({ ...coreQuery(call, month), placeholderData: keepPreviousData })
  return (
    <Page title="Laporan" width={960} actions={<ShareButtons month={report.data?.month} />}>
      <Loaded from={report}>{(page) => <Report page={page} onTurn={setMonth} />}</Loaded>
    </Page>
  )
}

function ShareButtons({ month }: { month: string | undefined }) {
  const pdf = useDelivery((core) => core.reports.pdf)
  const xlsx = useDelivery((core) => core.reports.xlsx)
  if (!month) return null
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

const Report = ({ page, onTurn }: { page: ReportPage; onTurn: (month: string) => void }) => (
  <Stack spacing={1.5}>
    <Box sx={{ display: 'flex', alignItems: 'center' }}>
      <IconButton
        aria-label="Bulan sebelumnya"
        onClick={() => onTurn(page.previous)}
        data-testid="report-prev"
      >
        <ChevronLeft />
      </IconButton>
      <Typography
        variant="h6"
        component="h2"
        aria-live="polite"
        sx={{ flex: 1, textAlign: 'center' }}
      >
        {page.title}
      </Typography>
      <IconButton
        aria-label="Bulan berikutnya"
        onClick={() => onTurn(page.next)}
        data-testid="report-next"
      >
        <ChevronRight />
      </IconButton>
    </Box>
    <Box
      sx={{
        display: 'grid',
        gap: 1,
        gridTemplateColumns: 'repeat(auto-fit, minmax(9.5rem, 1fr))',
      }}
    >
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
