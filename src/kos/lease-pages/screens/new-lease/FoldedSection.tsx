import ExpandMore from '@mui/icons-material/ExpandMore'
import { Accordion, AccordionDetails, AccordionSummary, ListItemText } from '@mui/material'
import type { ReactNode } from 'react'

interface FoldedSectionProps {
  title: string
  /** What will hold if nobody opens it. */
  summary: string
  testId: string
  children: ReactNode
}

/** A part of the form that most people pass over. */
export const FoldedSection = ({ title, summary, testId, children }: FoldedSectionProps) => (
  <Accordion
    elevation={0}
    disableGutters
    // Enter would go on to fields that nobody sees.
    slotProps={{ transition: { unmountOnExit: true } }}
  >
    <AccordionSummary expandIcon={<ExpandMore />} data-testid={testId}>
      <ListItemText primary={title} secondary={summary} sx={{ my: 0 }} />
    </AccordionSummary>
    <AccordionDetails>{children}</AccordionDetails>
  </Accordion>
)
