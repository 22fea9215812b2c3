/*
 * Shows the caretaker's round as one card: open tickets, meters, parcels and facility checks. The
 * texts come finished from `todayTasks`, and a line whose text is undefined is left out, while the
 * ticket line stands even at zero.
 */
import BuildOutlined from '@mui/icons-material/BuildOutlined'
import ElectricMeterOutlined from '@mui/icons-material/ElectricMeterOutlined'
import Inventory2Outlined from '@mui/icons-material/Inventory2Outlined'
import { Card, List, Typography } from '@mui/material'
import { ListRow } from '../../../ui/ListRow'
import { FacilityTaskTiles } from '../../facilities/screens/FacilityTaskTiles'
import type { TodayTasks } from '../today-tasks'

/**
 * `tasks.parcels` is spread into its row, so its `title` and `details` must keep the names of the
 * row's props.
 */
export const TodayTasksCard = ({ tasks }: { tasks: TodayTasks }) => (
  <Card data-testid="home-today">
    <Typography component="h2" sx={{ fontWeight: 600, px: 2, pt: 1.5 }}>
      Tugas hari ini
    </Typography>
    <List disablePadding>
      <ListRow icon={BuildOutlined} title={tasks.tickets} to="/gangguan" testId="today-tickets" />
      {tasks.meters && (
        <ListRow
          icon={ElectricMeterOutlined}
          title={tasks.meters}
          to="/meteran"
          testId="today-meters"
        />
      )}
      {tasks.parcels && (
        <ListRow icon={Inventory2Outlined} {...tasks.parcels} to="/paket" testId="today-packages" />
      )}
    </List>
    <FacilityTaskTiles checks={tasks.checks} canCheck />
  </Card>
)
