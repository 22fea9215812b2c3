/*
 * Shows the diagnostic text meant to go along with a report, and a switch to leave it out. No
 * state is held here: `included` comes from the parent and a flip goes back through `onChange`, so
 * the display changes once the parent passes the new value.
 */
import ExpandMore from '@mui/icons-material/ExpandMore'
import {
  Accordion,
  AccordionDetails,
  AccordionSummary,
  FormControlLabel,
  Switch,
  Typography,
} from '@mui/material'
import { diagnosticsText } from '../../../support/diagnostics'
import { TechnicalText } from '../../../ui/TechnicalText'
import type { JsonObject } from '../../../values/json'

interface TechnicalFactsProps {
  info: JsonObject
  /**
   * Drives the subtitle, the switch and the text together. When false, the text is not rendered,
   * although `info` is still passed in.
   */
  included: boolean
  /**
   * Receives the wanted new state, not a request to toggle.
   */
  onChange: (included: boolean) => void
}

/** Whoever reports sees word for word what goes along, and may keep it back. */
export const TechnicalFacts = ({ info, included, onChange }: TechnicalFactsProps) => (
  <Accordion disableGutters variant="outlined">
    <AccordionSummary expandIcon={<ExpandMore />} data-testid="support-diag">
      <div>
        <Typography>Info teknis yang ikut terkirim</Typography>
        <Typography variant="body2" color="textSecondary">
          {included ? 'Tidak ada nama, nomor HP, atau transaksi pelanggan.' : 'Tidak disertakan'}
        </Typography>
      </div>
    </AccordionSummary>
    <AccordionDetails>
      <FormControlLabel
        control={
          <Switch
            checked={included}
            onChange={(_, isOn) => onChange(isOn)}
            data-testid="support-diag-switch"
          />
        }
        label="Sertakan info teknis"
      />
      {included && (
        <div data-testid="support-diag-text">
          <TechnicalText>{diagnosticsText(info)}</TechnicalText>
        </div>
      )}
    </AccordionDetails>
  </Accordion>
)
