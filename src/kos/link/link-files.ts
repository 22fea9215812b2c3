import type { StoreService } from '../../store/store-service'

/** A picture that a tenant sent. It stays in the cloud and is fetched whenever somebody looks at it. */
export async function fetchLinkFile({ cloud }: StoreService, fileId: string): Promise<Uint8Array> {
  const { bytes } = await cloud.getBytes(`/api/v1/kos/link-files/${encodeURIComponent(fileId)}`)
  return bytes
}
