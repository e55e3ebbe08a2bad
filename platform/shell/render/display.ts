import { spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { open, writeFile } from 'node:fs/promises'
import { delimiter, join } from 'node:path'
import type { Readable } from 'node:stream'

const PROGRAM = 'Xvfb'
const SETPRIV = '/usr/bin/setpriv'

/** Where the picture of a screen lies in a file that always shows its present state. */
export interface Framebuffer {
  path: string
  /** Bytes before the first row. */
  offset: number
  rowBytes: number
}

interface VirtualDisplay {
  /** What programs that draw on it must find in their environment. */
  env: { DISPLAY: string; XAUTHORITY: string }
  framebuffer: Framebuffer
  stop(): Promise<void>
}

export const hasVirtualDisplays = () =>
  process.platform === 'linux' &&
  process.env.ZRQ_RENDER_SCREENS !== '0' &&
  (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(join(folder, PROGRAM)))

/** A secret for every display number, as X programs read it: other users of the machine stay out. */
function authority(): Buffer {
  const ANY_HOST = 0xffff
  const field = (bytes: Buffer) => {
    const length = Buffer.alloc(2)
    length.writeUInt16BE(bytes.length)
    return Buffer.concat([length, bytes])
  }
  const family = Buffer.alloc(2)
  family.writeUInt16BE(ANY_HOST)
  const [host, number] = [Buffer.alloc(0), Buffer.alloc(0)]
  return Buffer.concat([
    family,
    ...[host, number, Buffer.from('MIT-MAGIC-COOKIE-1'), randomBytes(16)].map(field),
  ])
}

/** The head of the file tells, in big-endian numbers, how the picture is laid out. */
async function readLayout(path: string): Promise<Framebuffer> {
  const file = await open(path)
  const { buffer: head } = await file.read(Buffer.alloc(100), 0, 100, 0).finally(() => file.close())
  const [headBytes, rowBytes, colours] = [0, 12, 19].map((field) => head.readUInt32BE(field * 4))
  return { path, offset: headBytes! + colours! * 12, rowBytes: rowBytes! }
}

/** A screen that only exists in memory, with its picture in a file of the given folder. */
export async function startDisplay(width: number, height: number, folder: string): Promise<VirtualDisplay> {
  const auth = join(folder, 'authority')
  await writeFile(auth, authority(), { mode: 0o600 })
  const args = [
    ...['-displayfd', '3', '-screen', '0', `${width}x${height}x24`, '-fbdir', folder],
    ...['-auth', auth, '-nocursor', '-nolisten', 'tcp'],
  ]
  // It must not outlive the host, even when that is killed.
  const [program, list] = existsSync(SETPRIV)
    ? [SETPRIV, ['--pdeathsig', 'KILL', PROGRAM, ...args]]
    : [PROGRAM, args]
  const child = spawn(program, list, { detached: true, stdio: ['ignore', 'ignore', 'ignore', 'pipe'] })
  const ended = new Promise<void>((resolve) => child.once('exit', () => resolve()))
  const stop = () => {
    child.kill('SIGKILL')
    return ended
  }
  const number = await new Promise<string>((resolve, reject) => {
    let text = ''
    ;(child.stdio[3] as Readable).on('data', (chunk) => {
      text += chunk
      if (text.includes('\n')) resolve(text.trim())
    })
    child.once('error', reject)
    child.once('exit', (code) => reject(new Error(`${PROGRAM} ended with ${code}`)))
  })
  const framebuffer = await readLayout(join(folder, 'Xvfb_screen0')).catch(async (error) => {
    await stop()
    throw error
  })
  return { env: { DISPLAY: `:${number}`, XAUTHORITY: auth }, framebuffer, stop }
}
