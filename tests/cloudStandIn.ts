/*
 * Serves sign-in, documents and files from one local HTTP server and signs the application in to
 * it. A request first passes the switches for outages, broken lines and waiting, then goes by its
 * address to the account service or to one of the two stores. The stores are maps that last as
 * long as the server, and tests get these same maps, so they can read and change them directly.
 * Call startCloud first, then addUser, and only then startWithCloud, because the sign-in needs an
 * address, an account and a confirmed mail.
 */
import { once } from 'node:events'
import http, { type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { createAccountService } from '@/platform/accounts'
import { type RunningApp, startApp } from './app'
import { foldersIn } from './helpers'

interface StoredFile {
  type: string
  data: Buffer
}

type Fields = Record<string, unknown>

interface Break {
  /** Method and address of the request that it hits, once. */
  request: RegExp
  /**
   * With "before" nothing is carried out. With "while" and "after" the work is done; the client
   * gets the first character of the answer or nothing at all.
   */
  when: 'before' | 'while' | 'after'
}

/**
 * The page has another origin than this server, so the browser asks for these headers. Exposing
 * them also lets the page's scripts read the upload headers set further down.
 */
const CORS = {
  'access-control-allow-origin': '*',
  'access-control-allow-headers': '*',
  'access-control-allow-methods': '*',
  'access-control-expose-headers': '*',
}

/** Speaks the protocols of the cloud's sign-in, document store and file store, in memory. */
export async function startCloud() {
  const documents = new Map<string, Fields>()
  const files = new Map<string, StoredFile>()
  // Targets of uploads that were started, by upload id. Entries are never removed, so the size
  // plus one is a free id.
  const uploads = new Map<string, { name: string; type: string }>()
  let waited = 0
  /** Until it ends, nobody gets an answer. */
  let slowness: Promise<void> | undefined
  // Reading gives an empty list and writing keeps nothing, so the accounts end with this service.
  // Its clock can be moved ahead through waited.
  const accounts = createAccountService({
    storage: { read: async () => [], write: async () => {} },
    now: () => Date.now() + waited,
  })

  let isAway = false
  const breaks: Break[] = []
  /** A line that breaks: before the request is heard, in the middle of its answer, or once all is done. */
  const breakOff = (request: IncomingMessage, response: ServerResponse): boolean => {
    // Matches the method and the whole address, query included, as in "POST /v1/…:commit". The
    // first fitting entry is taken out of the list, so it hits one request.
    const at = breaks.findIndex(({ request: wanted }) => wanted.test(`${request.method} ${request.url}`))
    const [broken] = at < 0 ? [] : breaks.splice(at, 1)
    if (!broken) return false
    if (broken.when === 'before') request.socket.destroy()
    const write = response.write.bind(response)
    // The stores call end() as their last step, so replacing it cuts the line after the work is
    // done. For {"a":1} the client sees "{" at most. The short delay lets that character leave
    // before the socket closes.
    response.end = ((body?: string) => {
      if (broken.when === 'while') write(String(body ?? '{').slice(0, 1))
      setTimeout(() => request.socket.destroy(), 20)
      return response
    }) as typeof response.end
    return broken.when === 'before'
  }
  const server = http.createServer(async (request, response) => {
    if (isAway) {
      request.socket.destroy()
      return
    }
    if (breakOff(request, response)) return
    // A request waits for the promise that is set when it gets here. Outages and broken lines come
    // earlier, so they take effect even while everyone else waits.
    await slowness
    for (const [name, value] of Object.entries(CORS)) response.setHeader(name, value)
    const url = new URL(request.url!, 'http://cloud')
    // The order of these cases counts. Sign-in addresses carry the service's host name in their
    // path, file addresses start with /v0/, and what is left goes to the documents.
    if (request.method === 'OPTIONS') response.writeHead(204).end()
    else if (/googleapis/.test(url.pathname)) await accounts.answer(request, response, url)
    else if (url.pathname.startsWith('/v0/')) await answerFiles(request, response, url)
    else await answerDocuments(request, response, url)
  })
  // Port 0 lets the system choose a free one, so several clouds can run side by side. The address
  // can be read only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const address = `127.0.0.1:${(server.address() as AddressInfo).port}`

  const json = (response: ServerResponse, value: unknown, status = 200) =>
    response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(value))

  async function answerDocuments(request: IncomingMessage, response: ServerResponse, url: URL) {
    const body = JSON.parse((await buffer(request)).toString() || '{}')
    const now = new Date().toISOString()
    const found = (name: string) => ({ name, fields: documents.get(name), createTime: now, updateTime: now })
    if (url.pathname.endsWith(':commit')) {
      // The body has been read by now and nothing in this loop waits, so no other request sees
      // half a commit.
      for (const write of body.writes ?? []) {
        if (write.delete) documents.delete(write.delete)
        else {
          const { name, fields } = write.update
          const times = (write.updateTransforms ?? []).map((transform: { fieldPath: string }) => [
            transform.fieldPath,
            { timestampValue: now },
          ])
          // Merges at the top level: stored fields first, then the sent ones, then the times. With
          // a and b stored and a new b sent, a stays and b changes.
          documents.set(name, { ...documents.get(name), ...fields, ...Object.fromEntries(times) })
        }
      }
      json(response, { writeResults: (body.writes ?? []).map(() => ({ updateTime: now })), commitTime: now })
    } else if (url.pathname.endsWith(':batchGet')) {
      const answers = body.documents.map((name: string) =>
        documents.has(name) ? { found: found(name), readTime: now } : { missing: name, readTime: now },
      )
      json(response, answers)
    } else {
      // Turns /v1/projects/test/databases/(default)/documents/projects/U:runQuery into the prefix
      // projects/test/databases/(default)/documents/projects/U/projects/. The documents are chosen
      // by this prefix; the query in the body isn't looked at.
      const parent = `${url.pathname.replace(/^\/v1\//, '').replace(/:runQuery$/, '')}/projects/`
      const matches = [...documents.keys()].filter((name) => name.startsWith(parent))
      // Without a match the answer is still a list, with one entry that has a time but no
      // document.
      json(
        response,
        matches.length > 0
          ? matches.map((name) => ({ document: found(name), readTime: now }))
          : [{ readTime: now }],
      )
    }
  }

  // The file has to exist under this name; callers store it or check for it first.
  const metadata = (name: string) => ({
    name,
    bucket: 'bucket',
    size: String(files.get(name)!.data.length),
    contentType: files.get(name)!.type,
    downloadTokens: 'token',
  })

  async function answerFiles(request: IncomingMessage, response: ServerResponse, url: URL) {
    // Names are encoded in the address: /v0/b/bucket/o/a%2Fb.mp4 gives a/b.mp4. An address that
    // ends with /o gives an empty path, which further down means a listing.
    const path = decodeURIComponent(url.pathname.split('/o/')[1] ?? '')
    const command = request.headers['x-goog-upload-command']
    const uploadId = url.searchParams.get('upload_id')
    if (uploadId) {
      const { name, type } = uploads.get(uploadId)!
      const data = await buffer(request)
      files.set(name, { type, data: Buffer.concat([files.get(name)?.data ?? Buffer.alloc(0), data]) })
      // The header can hold several commands at once, as in "upload, finalize", so it is searched
      // and not compared.
      const isDone = String(command).includes('finalize')
      response.setHeader('x-goog-upload-status', isDone ? 'final' : 'active')
      json(response, isDone ? metadata(name) : {})
    } else if (request.method === 'POST') {
      const body = await buffer(request)
      if (command === 'start') {
        const id = String(uploads.size + 1)
        const { fullPath, contentType } = JSON.parse(body.toString())
        uploads.set(id, { name: url.searchParams.get('name') ?? fullPath, type: contentType })
        response.setHeader('x-goog-upload-status', 'active')
        // Sends the client back to this server; the upload id in the address leads its next
        // request into the first case above.
        response.setHeader('x-goog-upload-url', `http://${address}/v0/b/bucket/o?upload_id=${id}`)
        json(response, {})
        return
      }
      // What remains is an upload in a single request, whose body has two parts: a description and
      // then the file, each between lines with this boundary.
      const boundary = /boundary=(.+)$/.exec(request.headers['content-type']!)![1]!
      // The first boundary starts at byte 2, after two dashes, so a search from boundary.length
      // finds the second one. The blank line after it ends the headers of the file's part: the
      // content starts four bytes later and stops before the last boundary.
      const [head, tail] = [
        body.indexOf('\r\n\r\n', body.indexOf(boundary, boundary.length)),
        body.lastIndexOf(`\r\n--${boundary}`),
      ]
      const type = /Content-Type: (.+)\r\n\r\n$/.exec(body.subarray(0, head + 4).toString('latin1'))![1]!
      const name = url.searchParams.get('name')!
      files.set(name, { type, data: body.subarray(head + 4, tail) })
      json(response, metadata(name))
    } else if (!path) {
      const prefix = url.searchParams.get('prefix') ?? ''
      const rests = [...files.keys()]
        .filter((name) => name.startsWith(prefix))
        .map((name) => name.slice(prefix.length))
      // Lists one level, as a folder would. With the prefix a/ and the files a/x.json, a/b/y.mp4
      // and a/b/z.mp4, the items are a/x.json and the prefixes a/b/, which the set keeps to one.
      json(response, {
        items: rests
          .filter((rest) => !rest.includes('/'))
          .map((rest) => ({ name: prefix + rest, bucket: 'bucket' })),
        prefixes: [
          ...new Set(
            rests.filter((rest) => rest.includes('/')).map((rest) => `${prefix}${rest.split('/')[0]}/`),
          ),
        ],
      })
    } else if (!files.has(path)) json(response, { error: { code: 404, message: 'Not Found' } }, 404)
    else if (request.method === 'DELETE') {
      files.delete(path)
      response.writeHead(204).end()
    } else if (url.searchParams.get('alt') === 'media')
      response.writeHead(200, { 'content-type': files.get(path)!.type }).end(files.get(path)!.data)
    else json(response, metadata(path))
  }

  // Goes over HTTP like the application's own requests, so it also fails while the cloud is away
  // and waits while the cloud keeps everyone waiting.
  const call = async (name: string, fields: object) => {
    const answer = await fetch(`http://${address}/identitytoolkit.googleapis.com/v1/accounts:${name}`, {
      method: 'POST',
      body: JSON.stringify(fields),
    })
    return answer.json()
  }

  return {
    documents,
    files,
    /** The ids of the synced projects. */
    projectIds: () => [...documents.keys()].map((name) => name.split('/').at(-1)!).sort(),
    // Confirms the address at once, so that the user can sign in without a mail. It reaches
    // openMail through this, so call it on the returned object.
    async addUser(email: string, password: string): Promise<string> {
      const { localId } = await call('signUp', { email, password })
      await this.openMail(email)
      return localId
    },
    /** The service sends one mail a minute. */
    waitAMinute() {
      waited += 61_000
    },
    /** As if the user had clicked the link in it. */
    async openMail(email: string) {
      // Moves the clock first, because a mail sent within the last minute would block the one
      // requested here.
      this.waitAMinute()
      const { oobCode } = await call('sendOobCode', { requestType: 'VERIFY_EMAIL', email })
      await call('update', { oobCode: `${email}/${oobCode}` })
    },
    /** Where the application runs with this cloud. */
    env: {
      VITE_FIREBASE_API_KEY: 'key',
      VITE_FIREBASE_PROJECT_ID: 'test',
      VITE_FIREBASE_STORAGE_BUCKET: 'bucket',
      FIREBASE_AUTH_EMULATOR_HOST: address,
      FIRESTORE_EMULATOR_HOST: address,
      FIREBASE_STORAGE_EMULATOR_HOST: address,
    },
    breaks,
    /** Answers nobody until the function is called that comes back. */
    keepWaiting(): () => void {
      let goOn = () => {}
      // The promise runs its function immediately, so goOn is already the real one when it is
      // returned. A second call sets a new promise but doesn't free those who wait for the old
      // one; they need the old function.
      slowness = new Promise((resolve) => (goOn = resolve))
      return goOn
    },
    /** As when the line breaks, and when it is back. */
    setAway(away: boolean) {
      // Affects requests that arrive from now on; those already being answered go on.
      isAway = away
    },
    stop() {
      // Open connections, also those of requests that still wait, would otherwise keep the server
      // from closing.
      server.closeAllConnections()
      server.close()
    },
  }
}

export const USER = { email: 'ada@example.com', password: 'Geheim123' }

/** Starts the application with folders of its own computer, the same cloud and the same user. */
export async function startWithCloud(
  cloud: Awaited<ReturnType<typeof startCloud>>,
  folder: string,
): Promise<RunningApp> {
  // The folder decides which computer this is: given again, it brings back what an earlier start
  // stored there. The login form is expected at every start.
  const app = await startApp({ ...foldersIn(folder), env: cloud.env })
  await app.page.waitForSelector('#login-email')
  await app.page.type('#login-email', USER.email)
  await app.page.type('#login-password', USER.password)
  await app.page.keyboard.press('Enter')
  // This button belongs to the dashboard, so callers get the application once the sign-in has gone
  // through.
  await app.page.waitForSelector('[title="Leeres Projekt anlegen"]')
  return app
}
