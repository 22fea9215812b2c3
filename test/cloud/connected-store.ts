import { testStore } from '../store'
import { StandInCloud } from './cloud'

/** A store on a phone that its owner has connected to the cloud. */
export async function connectedStore() {
  const cloud = new StandInCloud()
  const store = await testStore({ network: cloud.network })
  const body = { name: 'Sari', phone: '0812 1111 2222', email: 'sari@kos.example' }
  const account = { ...body, password: 'rahasia-1', acceptTerms: true }
  const { token } = await store.app.cloud.callJson('POST', '/api/v1/accounts/auth/register', {
    as: 'nobody',
    body: account,
  })
  cloud.accounts.confirm()
  await store.app.cloud.requestApiToken(String(token))
  return { ...store, cloud }
}
