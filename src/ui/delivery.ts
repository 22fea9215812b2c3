import { shareFile, shareText } from '../platform/share'
import type { Delivery } from '../printing/delivery'
import { useAction } from './core'
import type { CoreClient } from './core-connection'
import { tellWhile } from './snackbar'

/** Asks the core for a document, which it prints or gives back for the share sheet. */
export const useDelivery = <Args extends unknown[]>(
  pick: (core: CoreClient) => (...args: Args) => Promise<Delivery>,
) =>
  useAction(
    (core) =>
      async (...args: Args) => {
        const delivery = await tellWhile('Sedang disiapkan…', pick(core)(...args))
        if ('text' in delivery) await shareText(delivery.text, delivery.subject)
        if ('file' in delivery) await shareFile(delivery.file, delivery.subject)
        return delivery
      },
    (delivery) => ('printed' in delivery ? delivery.printed : ''),
  )
