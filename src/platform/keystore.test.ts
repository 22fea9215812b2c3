/*
 * Seals one secret with the test phone's keystore, then checks that its own alias opens it, that
 * sealing again gives other bytes, and that another alias or one flipped bit makes opening fail.
 */
import { expect, test } from 'vitest'
import { testPhone } from '../../test/phone'

test('only the alias that sealed a secret opens it, and only unchanged', async () => {
  const { keystore } = testPhone()
  const secret = new TextEncoder().encode('{"token":"abc"}')
  const data = await keystore.wrap({ alias: 'session', data: secret })
  expect(await keystore.unwrap({ alias: 'session', data })).toEqual(secret)
  expect(await keystore.wrap({ alias: 'session', data: secret })).not.toEqual(data)

  await expect(keystore.unwrap({ alias: 'other', data })).rejects.toThrow()
  const changed = data.with(-1, data.at(-1)! ^ 1)
  await expect(keystore.unwrap({ alias: 'session', data: changed })).rejects.toThrow()
})
