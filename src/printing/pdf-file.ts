import { asciiText } from './ascii'

/** A text as it stands between the parentheses of a PDF string. */
export const pdfText = (text: string) => asciiText(text).replace(/[\\()]/g, '\\$&')

/** The file around its objects, which are numbered from 1; the first is the catalog. */
export function pdfFile(objects: readonly string[]) {
  let file = '%PDF-1.4\n%\xe2\xe3\xcf\xd3\n' // bytes above 127 mark the file as binary
  let xref = '0000000000 65535 f \n'
  for (const [i, object] of objects.entries()) {
    xref += `${String(file.length).padStart(10, '0')} 00000 n \n`
    file += `${i + 1} 0 obj\n${object}\nendobj\n`
  }
  const size = objects.length + 1
  const xrefAt = file.length
  file += `xref\n0 ${size}\n${xref}trailer\n<< /Size ${size} /Root 1 0 R >>\n`
  file += `startxref\n${xrefAt}\n%%EOF\n`
  // Over the millions of signs of a sheet of codes an iterator would take a second.
  const bytes = new Uint8Array(file.length)
  for (let i = 0; i < file.length; i++) bytes[i] = file.charCodeAt(i)
  return bytes
}
