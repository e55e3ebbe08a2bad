import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir, userInfo } from 'node:os'
import { join, resolve } from 'node:path'
import { jsonOrNull } from '@/common/basics'

/** What the instance that already runs tells a second start. */
interface Running {
  pid: number
}

const ANSWERS_WITHIN = 1000

/** One address for each user-data folder: its stores take one writer only. */
function addressOf(userData: string): string {
  const hash = createHash('sha256')
    .update(`${userInfo().username}\n${resolve(userData)}`)
    .digest('hex')
    .slice(0, 24)
  if (process.platform === 'linux') return `\0zerquill-${hash}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\zerquill-${hash}`
  return join(tmpdir(), `zerquill-${hash}.sock`)
}

function listen(address: string, onSecondStart: () => void): Promise<Server | null> {
  const server = createServer((socket) => {
    socket.on('error', () => {})
    socket.end(JSON.stringify({ pid: process.pid } satisfies Running))
    onSecondStart()
  })
  return new Promise((done) => {
    server.once('error', () => done(null))
    server.listen(address, () => done(server))
  })
}

/** Asks the running instance to show its window; null when none answers, though one may be there and busy. */
const knock = (address: string): Promise<Running | null> =>
  new Promise((done) => {
    const socket = connect(address)
    let answer = ''
    socket.setTimeout(ANSWERS_WITHIN, () => socket.destroy())
    socket.on('data', (chunk) => {
      answer += chunk
    })
    socket.on('error', (error: NodeJS.ErrnoException) => {
      // A file that a crash left behind takes the place of nobody.
      if (error.code === 'ECONNREFUSED' && address.endsWith('.sock')) rmSync(address, { force: true })
    })
    socket.on('close', () => done(jsonOrNull(answer)))
  })

/** Who runs already, if anybody; its window comes to the front. */
export const findRunningInstance = (userData: string) => knock(addressOf(userData))

/** Answers null when this is the only instance, else who runs already; that one hears of the second start. */
export async function claimSingleInstance(
  userData: string,
  onSecondStart: () => void,
): Promise<Running | null> {
  const address = addressOf(userData)
  for (let attempt = 0; ; attempt++) {
    const server = await listen(address, onSecondStart)
    if (server) {
      server.unref()
      return null
    }
    const running = await knock(address)
    if (running) return running
    if (attempt === 3) return { pid: 0 }
  }
}
