import { useQuery } from '@tanstack/react-query'
import { coreQuery, useCoreClient } from '../../../ui/core'
import { usePictureUrl } from '../../../ui/picture-url'

/** An address to show the photo by; null when the picture is not on this phone. */
export function useTypePhoto(id: string) {
  const core = useCoreClient()
  // A photo never changes, so it isn't read again when something else does.
  const { data: picture } = useQuery({
    ...coreQuery(core.roomTypes.photo, id),
    staleTime: 'static',
  })
  const url = usePictureUrl(picture)
  return picture === null ? null : url
}
