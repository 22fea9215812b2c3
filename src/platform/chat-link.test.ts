/*
 * Checks that whatsAppChatUri turns phone numbers in several spellings into bare digits with a
 * country code, and percent-encodes the text, line break included.
 */
import { expect, test } from 'vitest'
import { whatsAppChatUri } from './chat-link'

test.each([
  ['0812-3456-7890', '6281234567890'],
  ['+62 812 3456 7890', '6281234567890'],
  ['812 3456 7890', '6281234567890'], // +81 would be Japan
  ['+81 90-1234-5678', '819012345678'],
  ['021 500', '6221500'],
])('%s is written to as %s', (phone, number) => {
  expect(whatsAppChatUri(phone, 'Halo Sari & Budi,\nRp1.000')).toBe(
    `https://wa.me/${number}?text=Halo%20Sari%20%26%20Budi%2C%0ARp1.000`,
  )
})
