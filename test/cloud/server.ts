import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { buffer } from 'node:stream/consumers'
import { StandInCloud } from './cloud'
import type { Fault } from './stand-in'

/** Runs until the process ends, for phones in browsers. */
export function serveCloud(port: number) {
  const cloud = new StandInCloud()
  // What a test in this process does by a call, somebody at a terminal does here.
  cloud.add({
    'GET /test/mails': () => cloud.accounts.confirmations,
    'GET /test/received': () => cloud.received.map(({ name, body }) => ({ name, body })),
    'POST /test/expire-tokens': () => cloud.accounts.expireTokens(),
    'POST /test/release': ({ body }) =>
      cloud.updates.publish({ ...body, version: String(body.version) }),
    'POST /test/faults': ({ body: { call, times, about, ...fault } }) =>
      void cloud.fail(String(call), fault as Fault, {
        times: Number(times ?? 1),
        about: String(about ?? ''),
      }),
  })
  createServer((request, response) => {
    respond(cloud, request, response).catch(() => response.destroy())
  }).listen(port, () => console.log(`http://localhost:${port}`))
}

async function respond(cloud: StandInCloud, request: IncomingMessage, response: ServerResponse) {
  const { method = 'GET', url, headers } = request
  const body = await buffer(request)
  const answer = await cloud.answer(
    new Request(new URL(url ?? '/', `http://${headers.host}`), {
      method,
      headers: headers as Record<string, string>,
      ...(body.length > 0 && { body: new Uint8Array(body) }),
    }),
  )
  // On a kept line a browser sends what broke off again by itself.
  response.writeHead(answer.status, { ...Object.fromEntries(answer.headers), connection: 'close' })
  response.end(new Uint8Array(await answer.arrayBuffer()))
}
