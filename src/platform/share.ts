export interface SharedFile {
  name: string
  type: string
  content: Uint8Array
}

/** A large one is not read before somebody takes it. */
interface StoredFile extends Omit<SharedFile, 'content'> {
  content: Blob
}

/** The phone's share sheet with a text. It opens no later than a few seconds after a tap. */
export const shareText = (text: string, subject?: string) =>
  share({ text, title: subject }, new File([text], 'pesan.txt', { type: 'text/plain' }))

/** The share sheet with a file, and a text where the receiving app takes one. */
export function shareFile(
  { name, type, content }: SharedFile | StoredFile,
  subject?: string,
  text?: string,
) {
  const file = new File([content instanceof Blob ? content : content.slice()], name, { type })
  return share({ files: [file], title: subject, text }, file)
}

/** Nothing when the user closed the sheet without choosing anybody. */
async function share(data: ShareData, file: File): Promise<'sent' | 'downloaded' | undefined> {
  try {
    await navigator.share(data)
    return 'sent'
  } catch (error) {
    if (error instanceof DOMException && error.name === 'AbortError') return undefined
    // Some browsers have no share sheet, and others keep spreadsheets, archives and backups out of it.
    download(file)
    return 'downloaded'
  }
}

function download(file: File) {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = file.name
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}

/** Opens a page or an app beside this one; false when the browser refuses. */
export function openLink(link: string) {
  const opened = window.open(link, '_blank')
  if (opened) opened.opener = null
  return opened !== null
}
