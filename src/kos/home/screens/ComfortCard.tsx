/*
 * Draws the comfort alerts of the home as one card. An empty list gives a single reassuring row,
 * otherwise each alert becomes a row that leads to its own path. Urgency changes only the icon and
 * its colour; the rows keep the order in which they come.
 */
import BuildOutlined from '@mui/icons-material/BuildOutlined'
import ErrorOutlineOutlined from '@mui/icons-material/ErrorOutlineOutlined'
import SentimentSatisfiedAlt from '@mui/icons-material/SentimentSatisfiedAlt'
import { Card, List, ListItemIcon, Typography } from '@mui/material'
import { ListRow } from '../../../ui/ListRow'
import type { HouseToday } from '../home-view'

/**
 * The null of the view is taken out here: the caller leaves the card away when there is no comfort
 * part, so an empty list means nothing is wrong.
 */
type Alerts = NonNullable<HouseToday['comfort']>

/** What tenants would sooner or later leave for. */
export const ComfortCard = ({ alerts }: { alerts: Alerts }) => (
  <Card data-testid="home-comfort">
    {alerts.length === 0 ? (
      <ListRow
        inItem
        leading={
          <ListItemIcon>
            <SentimentSatisfiedAlt color="primary" />
          </ListItemIcon>
        }
        title="Semua aman. Penghuni betah."
        testId="home-comfort-ok"
      />
    ) : (
      <>
        <Typography component="h2" sx={{ fontWeight: 600, px: 2, pt: 1.5 }}>
          Hal kecil yang bikin penghuni pindah
        </Typography>
        <List disablePadding>
          {alerts.map(({ kind, text, urgent, path }) => (
            <ListRow
              key={`${kind} ${text}`}
              leading={
                <ListItemIcon>
                  {urgent ? <ErrorOutlineOutlined color="error" /> : <BuildOutlined />}
                </ListItemIcon>
              }
              title={text}
              to={path}
              testId={`home-comfort-${kind}`}
            />
          ))}
        </List>
      </>
    )}
  </Card>
)
