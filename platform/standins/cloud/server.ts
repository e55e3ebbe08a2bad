/*
 * Puts the cloud behind one HTTP server. The first part of the path names the service; the rest
 * goes with query, fields and key to `cloud.answer`, whose result is sent as a file or JSON, or
 * cuts the line. Paths under /files/ bypass the cloud: GET delivers a file, other methods record
 * the size of the upload.
 */
import type { IncomingMessage } from 'node:http'
import { buffer } from 'node:stream/consumers'
import { startServer } from '../server'
import { fileBytes, typeOf } from './files'
import { type CloudRequest, createCloud, type FileName, type Refusal } from './routes'

const SERVICES = [
  'fal',
  'kling',
  'runway',
  'bfl',
  'openai',
  'stability',
  'pollinations',
  'assemblyai',
  'elevenlabs',
  'heygen',
  'sync',
  'cloudinary',
] as const
/**
 * Used only for the key noted in the request; `refusalOf` reads the headers itself.
 */
const KEY_HEADERS = ['authorization', 'x-key']

async function fieldsOf({ headers }: IncomingMessage, bytes: Buffer): Promise<CloudRequest['fields']> {
  const type = headers['content-type'] ?? ''
  // An empty body counts as {}, since parsing '' would throw.
  if (type.includes('json')) return Object.entries(JSON.parse(bytes.toString() || '{}'))
  if (!type.includes('multipart')) return []
  // The content type carries the boundary, without which the form cannot be split.
  const form = await new Response(new Uint8Array(bytes), { headers: { 'content-type': type } }).formData()
  return [...form.entries()].map(([name, value]) => [
    name,
    typeof value === 'string' ? value : { name: value.name, type: value.type, size: value.size },
  ])
}

/** All services of the cloud on one port; `env` points the application to them. */
export async function startCloud(refusals: Refusal[] = []) {
  // `server` is assigned further down; this works because addresses are built only while
  // answering.
  const cloud = createCloud((file) => `${server.url}/files/${file}`, refusals)
  /** How many bytes came with each file. */
  const uploads: number[] = []
  const server = await startServer(async (request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://cloud')
    const [, service = '', ...rest] = pathname.split('/')
    const bytes = await buffer(request)
    if (service === 'files') {
      const name = rest[0] as FileName
      if (request.method !== 'GET') uploads.push(bytes.length)
      const file = request.method === 'GET' ? await fileBytes(name) : undefined
      return response.writeHead(200, { 'content-type': typeOf(name) }).end(file)
    }
    const key = KEY_HEADERS.map((name) => request.headers[name]).find(Boolean) ?? searchParams.get('key')
    // Removed after reading, so that the key does not affect route patterns or the count of
    // repeated paths.
    searchParams.delete('key')
    const query = searchParams.size > 0 ? `?${searchParams}` : ''
    const {
      status = 200,
      json,
      file,
      picture,
      headers,
      isCut,
    } = cloud.answer({
      service,
      method: request.method ?? 'GET',
      path: `/${rest.join('/')}${query}`,
      fields: await fieldsOf(request, bytes),
      headers: request.headers,
      ...(key && { key: String(key) }),
    })
    if (isCut) return request.socket.destroy()
    const type = file ? typeOf(file) : 'application/json'
    // Twists apply in order, each to the result of the one before, but not to pictures.
    const said = picture
      ? { data: [{ b64_json: (await fileBytes('picture.png')).toString('base64') }] }
      : cloud.twists.reduce((changed, twist) => twist(changed), json)
    response.writeHead(status, { 'content-type': type, ...headers })
    response.end(file ? await fileBytes(file) : typeof said === 'string' ? said : JSON.stringify(said ?? {}))
  })
  const env = Object.fromEntries(
    SERVICES.map((service) => [`ZQ_${service.toUpperCase()}_BASE`, `${server.url}/${service}`]),
  )
  // `refusals` and `twists` are the arrays in use, so additions take effect while the server runs.
  return { ...server, ...cloud, uploads, env }
}
