import ReportProblemOutlined from '@mui/icons-material/ReportProblemOutlined'
import { Button } from '@mui/material'
import { MessageScreen } from '../../ui/MessageScreen'

/** A phone that had a store must not look like a new one when its data can't be found. */
export const LostStoreScreen = ({ onGoOn }: { onGoOn: () => void }) => (
  <MessageScreen
    icon={ReportProblemOutlined}
    title="Data kos tidak ditemukan"
    text="HP ini pernah menyimpan data kos, tetapi sekarang datanya tidak ada atau rusak. Coba muat ulang. Bila tetap begini, hubungi tim Dravio sebelum membuat kos baru."
  >
    <Button variant="contained" onClick={() => location.reload()}>
      Muat ulang
    </Button>
    <Button onClick={onGoOn} data-testid="lost-go-on">
      Lanjut tanpa data lama
    </Button>
  </MessageScreen>
)
