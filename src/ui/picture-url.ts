import { useEffect, useState } from 'react'

/** An address to show a picture by that the core has read. */
export function usePictureUrl(picture: Uint8Array | null | undefined) {
  const [url, setUrl] = useState<string>()
  useEffect(() => {
    if (!picture) return
    const made = URL.createObjectURL(new Blob([picture as Uint8Array<ArrayBuffer>]))
    setUrl(made)
    return () => URL.revokeObjectURL(made)
  }, [picture])
  return url
}
