import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { escapeMarkup } from '@/common/text'
import type { OAuthCallback } from '@/host/bridge'

const PORT = 19842

const resultPage = (error: string | null) => `<!doctype html>
<html><head><meta charset="utf-8"><title>Zerquill</title><style>
body { margin: 0; height: 100vh; display: grid; place-content: center; text-align: center;
  background: #131313; color: #e8e8e8; font: 14px/1.5 system-ui, sans-serif }
p { color: #a0a0a0 }
</style></head><body>
<h1>${error ? 'Authorization Failed' : 'Authorization Successful'}</h1>
<p>${error ? escapeMarkup(error) : 'You can close this window and return to the editor.'}</p>
</body></html>`

/** Takes the answer of a sign-in that runs in the user's browser. */
export function startOAuthListener(onCallback: (callback: OAuthCallback) => void) {
  const server = createServer((request, response) => {
    const url = URL.parse(request.url ?? '', 'http://127.0.0.1')
    if (url?.pathname !== '/oauth/callback') return void response.writeHead(404).end()
    const [code = null, state = null, error = null] = ['code', 'state', 'error'].map((name) =>
      url.searchParams.get(name),
    )
    onCallback({ code, state, error })
    response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' }).end(resultPage(error))
  })
  server.on('error', (error) => console.warn('[OAuth] Could not start callback server:', error.message))
  server.listen(Number(process.env.ZRQ_OAUTH_PORT ?? PORT), '127.0.0.1', () => {
    const { address, port } = server.address() as AddressInfo
    // Where any free one was wanted, pages ask which it is.
    if (process.env.ZRQ_OAUTH_PORT) process.env.ZRQ_OAUTH_PORT = String(port)
    console.log(`[OAuth] Callback server listening on http://${address}:${port}`)
  })
  server.unref()
  return server
}
