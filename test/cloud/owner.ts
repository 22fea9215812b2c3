/*
 * Sets up a cloud whose owner is registered and confirmed, through the same kind of requests that
 * an app sends, but handed directly to the cloud's `network` function.
 */
import type { TestApp } from '../store'
import { StandInCloud } from './cloud'

export const newOwner = {
  name: 'Sari Dewi',
  phone: '0812 3456 7890',
  email: 'sari@kos.example',
  password: 'melati-8-kamar',
  acceptTerms: true,
}

/** A cloud in which the store's owner has an account; `connect` gives a phone its token. */
export async function cloudOfOwner() {
  const cloud = new StandInCloud()
  const call = async (name: string, body: object) => {
    const address = `https://cloud.example/api/v1/accounts/auth/${name}`
    const headers = { 'content-type': 'application/json' }
    const request = { method: 'POST', headers, body: JSON.stringify(body) }
    return (await cloud.network(address, request)).json()
  }
  await call('register', newOwner)
  // Logging in by e-mail and getting a phone token both need a confirmed address; without this
  // line `connect` would fail.
  cloud.accounts.confirm()
  return {
    cloud,
    // Logs in afresh each time, so several phones can be connected one after another.
    async connect({ app }: Pick<TestApp, 'app'>) {
      const { token } = await call('login', { login: newOwner.email, password: newOwner.password })
      await app.cloud.requestApiToken(token)
    },
  }
}
