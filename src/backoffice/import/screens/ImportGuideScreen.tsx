/*
 * Shows the import guide: the steps, the columns of one kind of data, the rules and the common
 * mistakes with their remedies. The chosen kind lives in the address alone. A chip navigates, the
 * route parameter changes, and from it follow the summary and the columns shown. The texts are
 * fixed lists, while the columns are asked of the core.
 */
import CheckCircleOutlined from '@mui/icons-material/CheckCircleOutlined'
import ErrorOutlined from '@mui/icons-material/ErrorOutlined'
import { Avatar, Box, Card, Stack, Typography } from '@mui/material'
import type { ReactNode } from 'react'
import { useNavigate, useParams } from 'react-router'
import { useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { OptionChips } from '../../../ui/OptionChips'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import { importMistakes, importRules, importSteps } from '../import-guide'
import { type ImportKind, importKinds, offeredImportKinds } from '../import-kinds'
import type { KnownColumn } from '../known-column'
import { Badge } from './Badge'

export function Component() {
  // Needs a route whose parameter is called `kind`; under another name this stays undefined.
  const { kind: wanted } = useParams()
  const navigate = useNavigate()
  // The parameter can be any text, so it is looked up among the offered kinds instead of being
  // cast. A missing, unknown or not offered kind shows the guide for customers.
  const kind: ImportKind = offeredImportKinds.find((offered) => offered === wanted) ?? 'customers'
  // Chips navigate with `replace`, so going back leaves the guide instead of stepping through the
  // kinds looked at before. Steps, rules and problems serve as their own React keys, so no text
  // may occur twice within its list.
  return (
    <Page title="Panduan impor" width={720}>
      <Box data-testid="import-guide-list">
        <PaddedSectionTitle>Langkah</PaddedSectionTitle>
        <Lines>
          {importSteps.map((step, index) => (
            <Line
              key={step}
              leading={
                <Avatar sx={{ width: 28, height: 28, fontSize: '0.875rem' }}>{index + 1}</Avatar>
              }
            >
              {step}
            </Line>
          ))}
        </Lines>
        <PaddedSectionTitle>Kolom di templat</PaddedSectionTitle>
        <OptionChips
          options={offeredImportKinds.map((value) => ({ value, label: importKinds[value].label }))}
          value={kind}
          onChange={(chosen) => navigate(`/impor/panduan/${chosen}`, { replace: true })}
          testId="guide-kind"
        />
        <Typography variant="body2" color="textSecondary" sx={{ my: 2 }}>
          {importKinds[kind].summary}
        </Typography>
        <Columns kind={kind} />
        <PaddedSectionTitle>Aturan</PaddedSectionTitle>
        <Lines>
          {importRules.map((rule) => (
            <Line key={rule} leading={<CheckCircleOutlined color="primary" fontSize="small" />}>
              {rule}
            </Line>
          ))}
        </Lines>
        <PaddedSectionTitle>Kesalahan umum & cara memperbaiki</PaddedSectionTitle>
        <Lines>
          {importMistakes.map(({ problem, fix }) => (
            <Line key={problem} leading={<ErrorOutlined color="error" fontSize="small" />}>
              <strong>{problem}</strong>
              <br />
              {fix}
            </Line>
          ))}
        </Lines>
      </Box>
    </Page>
  )
}

/**
 * Expects Line elements as children, since they are the `li` of this `ul`. The browser's own
 * markers are turned off because a line brings its own in `leading`.
 */
const Lines = ({ children }: { children: ReactNode }) => (
  <Stack component="ul" spacing={1.5} sx={{ m: 0, p: 0, listStyle: 'none' }}>
    {children}
  </Stack>
)

/**
 * `minWidth: 0` lets the text shrink below the width of its longest word; without it a flex item
 * would keep that width and push the row wider than the screen.
 */
const Line = ({ leading, children }: { leading: ReactNode; children: ReactNode }) => (
  <Stack component="li" direction="row" spacing={1.5}>
    {leading}
    <Typography variant="body2" sx={{ flex: 1, minWidth: 0, overflowWrap: 'anywhere' }}>
      {children}
    </Typography>
  </Stack>
)

function Columns({ kind }: { kind: ImportKind }) {
  // The kind goes along as the argument of the query, so the chip picked above decides which
  // columns are asked for.
  const columns = useCore((core) => core.dataImport.columns, kind)
  return (
    <Loaded from={columns}>
      {(all) => (
        <Stack spacing={1}>
          {all.map((column) => (
            <ColumnCard key={column.key} column={column} />
          ))}
        </Stack>
      )}
    </Loaded>
  )
}

/**
 * Shows the bare key, where the mapping page shows a label made from it. The example is joined to
 * the hint only if there is one: the hint 'angka' with the example '5000' reads 'angka · contoh:
 * 5000', without it just 'angka'.
 */
const ColumnCard = ({
  column: { key, required, formatHint, example, note },
}: {
  column: KnownColumn
}) => (
  <Card data-testid={`guide-col-${key}`} sx={{ p: 1.5 }}>
    <Stack direction="row" useFlexGap spacing={1} sx={{ flexWrap: 'wrap', alignItems: 'center' }}>
      <Typography sx={{ fontFamily: 'monospace', fontWeight: 700 }}>{key}</Typography>
      {required ? <Badge label="Wajib" tone="needed" /> : <Badge label="Opsional" tone="plain" />}
    </Stack>
    <Typography variant="body2" sx={{ mt: 0.5, overflowWrap: 'anywhere' }}>
      {example ? `${formatHint} · contoh: ${example}` : formatHint}
    </Typography>
    {note && (
      <Typography variant="body2" color="textSecondary">
        {note}
      </Typography>
    )}
  </Card>
)
