/** The way to the internet: `fetch`, which a test or the sample store replaces. */
export type Network = (url: string, request: RequestInit) => Promise<Response>

export const browserNetwork: Network = (url, request) => fetch(url, request)
