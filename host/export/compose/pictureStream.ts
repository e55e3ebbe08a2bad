import { spawn } from 'node:child_process'
import { KILLED, onlyFiles } from '@/host/ground/process'

const NOTHING: Uint8Array = new Uint8Array()
const ERROR_TAIL = 2048

/** The raw pictures that an FFmpeg writes, one after another. */
export function openPictures(program: string, args: readonly string[]) {
  const child = spawn(program, onlyFiles(program, args), {
    windowsHide: true,
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  let tail = ''
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    tail = (tail + text).slice(-ERROR_TAIL)
  })
  let killedBy: NodeJS.Signals | null = null
  const ended = new Promise<void>((resolve) => {
    child.once('error', ({ message }) => {
      tail ||= message
      resolve()
    })
    // Its output may never close: nobody reads what is left of it.
    child.once('exit', (_, signal) => {
      killedBy = signal
      resolve()
    })
  })
  const chunks = child.stdout[Symbol.asyncIterator]() as AsyncIterator<Uint8Array>
  let rest = NOTHING
  return {
    /** Fills the picture with the next one. */
    async read(picture: Uint8Array) {
      for (let at = 0; at < picture.length; ) {
        if (rest.length === 0) {
          const { value, done } = await chunks.next()
          if (done) {
            await ended
            const error = new Error(`a source has no more pictures ${tail.trim()}`)
            throw killedBy ? Object.assign(error, { code: KILLED }) : error
          }
          rest = value
        }
        const taken = rest.subarray(0, picture.length - at)
        picture.set(taken, at)
        at += taken.length
        rest = rest.subarray(taken.length)
      }
    },
    async close() {
      child.kill('SIGKILL')
      child.stdout.destroy()
      await ended
    },
  }
}

export type PictureStream = ReturnType<typeof openPictures>
