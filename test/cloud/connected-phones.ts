import { type TestApp, testStore } from '../store'
import { StandInCloud } from './cloud'

export const newOwner = {
  name: 'Sari Dewi',
  phone: '0812 3456 7890',
  email: 'sari@kos.example',
  password: 'melati-8-kamar',
  acceptTerms: true,
}

/** A store whose phone reaches the cloud. */
export async function storeWithCloud(cloud = new StandInCloud()) {
  return { cloud, ...(await testStore({ network: cloud.network })) }
}

/** The same with the owner's account confirmed, so that the phone has its token. */
export async function connectedStore(cloud?: StandInCloud) {
  const store = await storeWithCloud(cloud)
  await connect(store, store.cloud)
  return store
}

async function connect({ core }: TestApp, { accounts }: StandInCloud) {
  if (accounts.all.length === 0) {
    await core.ownerAccount.register(newOwner)
    accounts.confirm()
  }
  await core.ownerAccount.signIn(newOwner.phone, newOwner.password)
}
