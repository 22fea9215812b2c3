/** A text that is part of the app but not of its code, by the address that the build gave it. */
export type AppFile = (address: string) => Promise<string>

export const browserAppFile: AppFile = async (address) => {
  const answer = await fetch(address)
  if (!answer.ok) throw new Error(`${answer.status} ${address}`)
  return answer.text()
}
