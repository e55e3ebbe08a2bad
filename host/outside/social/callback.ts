import { randomBytes } from 'node:crypto'
import { createServer } from 'node:http'
import { defer, inTime, withStop } from '@/common/async'
import { escapeMarkup } from '@/common/text'
import { refused } from './requests'

const PORT = 19843
const PATH = '/callback/'
/** People may have to find their password first. */
const PATIENCE_MS = 10 * 60_000

const port = () => Number(process.env.ZQ_SOCIAL_PORT || PORT)
export const redirectUri = () => `http://127.0.0.1:${port()}${PATH}`

const page = (
  text: string,
) => `<!doctype html><html lang="de"><head><meta charset="utf-8"><title>Zerquill</title>
<style>body{margin:0;height:100vh;display:grid;place-content:center;text-align:center;background:#131313;color:#e8e8e8;font:14px/1.5 system-ui,sans-serif}</style>
</head><body><p>${escapeMarkup(text)}</p></body></html>`

export const newSecret = () => randomBytes(32).toString('base64url')

/**
 * Waits for the browser to come back from a sign-in and answers its code. `open` shows the page to the user and
 * answers why that failed.
 */
export function waitForCode(
  label: string,
  state: string,
  open: () => Promise<string>,
  signal: AbortSignal,
): Promise<string> {
  const { promise, resolve, reject } = defer<string>()
  const fail = (text: string) => reject(new Error(text))
  const server = createServer((request, response) => {
    const url = URL.parse(request.url ?? '', 'http://127.0.0.1')
    // Others on this computer can ask here too; only the platform knows the state.
    if (url?.pathname !== PATH || url.searchParams.get('state') !== state)
      return void response.writeHead(404, { connection: 'close' }).end()
    const code = url.searchParams.get('code')
    const said = ['error', 'error_description'].map((name) => url.searchParams.get(name) ?? '').join(' ')
    const reason = code ? '' : refused(label, said).message
    const text = code
      ? 'Verbunden. Du kannst dieses Fenster schließen und zu Zerquill zurückkehren.'
      : `Nicht verbunden: ${reason}`
    response
      .writeHead(200, { 'content-type': 'text/html; charset=utf-8', connection: 'close' })
      .end(page(text))
    // Some platforms end the code with a mark of their own.
    if (code) resolve(code.replace(/#_$/, ''))
    else fail(reason)
  })
  server.on('error', (error: NodeJS.ErrnoException) =>
    fail(
      error.code === 'EADDRINUSE'
        ? `Ein anderes Programm belegt den Anschluss ${port()}, an den die Anmeldung zurückkommt.`
        : error.message,
    ),
  )
  server.listen(port(), '127.0.0.1', async () => {
    const error = await open()
    if (error) fail(error)
  })
  const late = () => Promise.reject(new Error('Die Anmeldung im Browser wurde nicht abgeschlossen.'))
  const answered = () => inTime(promise, PATIENCE_MS, late)
  return withStop(signal, () => fail('Die Anmeldung wurde abgebrochen.'), answered).finally(() =>
    server.close(),
  )
}
