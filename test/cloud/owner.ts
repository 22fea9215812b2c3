import type { TestApp } from '../store'
import { StandInCloud } from './cloud'

/** A cloud in which the store's owner has an account; `connect` gives a phone its token. */
export async function cloudOfOwner() {
  const cloud = new StandInCloud()
  const call = async (name: string, body: object) => {
    const address = `https://cloud.example/api/v1/accounts/auth/${name}`
    const headers = { 'content-type': 'application/json' }
    const request = { method: 'POST', headers, body: JSON.stringify(body) }
    return (await cloud.network(address, request)).json()
  }
  const [email, password] = ['sari@kos.example', 'rahasia-1']
  await call('register', {
    ...{ name: 'Sari', phone: '0812 1111 2222', email, password, acceptTerms: true },
  })
  cloud.accounts.confirm()
  return {
    cloud,
    async connect({ app }: Pick<TestApp, 'app'>) {
      const { token } = await call('login', { login: email, password })
      await app.cloud.requestApiToken(token)
    },
  }
}
