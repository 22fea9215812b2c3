import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { useCoreClient } from '../../../ui/core'

/** An address to show the photo by; null when the picture is not on this phone. */
export function useTypePhoto(id: string) {
  const core = useCoreClient()
  // A photo never changes, so it isn't read again when something else does.
  const { data: picture } = useQuery({
    queryKey: ['type-photo', id],
    queryFn: () => core.roomTypes.photo(id),
    staleTime: 'static',
  })
  const [url, setUrl] = useState<string>()
  useEffect(() => {
    if (!picture) return
    const made = URL.createObjectURL(new Blob([picture as BlobPart], { type: 'image/jpeg' }))
    setUrl(made)
    return () => URL.revokeObjectURL(made)
  }, [picture])
  return picture === null ? null : url
}
