import { testStore } from '../store'
import { StandInCloud } from './cloud'
import { cloudOfOwner, newOwner } from './owner'

export { newOwner }

/** A store whose phone reaches the cloud. */
export async function storeWithCloud(cloud = new StandInCloud()) {
  return { cloud, ...(await testStore({ network: cloud.network })) }
}

/** The same with the owner signed in to their account, by which the phone has its token. */
export async function connectedStore(cloud?: StandInCloud) {
  const store = await storeWithCloud(cloud ?? (await cloudOfOwner()).cloud)
  await store.core.ownerAccount.signIn(newOwner.phone, newOwner.password)
  return store
}
