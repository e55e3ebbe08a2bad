/*
 * Runs one encoder and turns its ways of dying into errors with a reason. Callers write pictures
 * one after the other, then call `finish`, or `kill` to give up; all of them lean on `ended`,
 * which settles once and never rejects.
 */
import { spawn } from 'node:child_process'
import { hasLostEnd, KILLED } from '@/host/ground/process'

const ERROR_TAIL = 8192

/** An FFmpeg that gets its pictures through its input. */
export function startEncoder(program: string, args: readonly string[]) {
  const child = spawn(program, args, { windowsHide: true, stdio: ['pipe', 'ignore', 'pipe'] })
  let tail = ''
  let broken: NodeJS.ErrnoException | null = null
  let killedBy: NodeJS.Signals | null = null
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    tail = (tail + text).slice(-ERROR_TAIL)
  })
  const ended = new Promise<number | null>((resolve) => {
    // A program that can't be started may never send `close`, so this must settle `ended` too.
    child.once('error', (error) => {
      broken = error
      resolve(null)
    })
    // Unlike `exit`, `close` waits for the error output, so `tail` is complete.
    child.once('close', (code, signal) => {
      killedBy = signal
      resolve(code)
    })
  })
  // Without a listener, a broken pipe would bring down the whole process.
  child.stdin.on('error', (error) => {
    broken ??= error
  })

  /** A broken pipe alone tells nobody what was wrong. */
  const explained = async (error: NodeJS.ErrnoException) => {
    await ended
    // `againIfKilled` knows by this code that another try is worthwhile.
    const code = killedBy ? KILLED : error.code
    return Object.assign(new Error([error.message, tail.trim()].filter(Boolean).join(': ')), { code })
  }

  return {
    /** Resolves when the encoder has taken the picture, so that its memory can be used again. */
    async write(picture: Uint8Array) {
      if (broken) throw await explained(broken)
      const error = await new Promise<Error | null | undefined>((resolve) => {
        child.stdin.write(picture, resolve)
      })
      if (error) throw await explained(error)
    },
    async finish() {
      child.stdin.end()
      const code = await ended
      if (broken) throw await explained(broken)
      if (code !== 0 || hasLostEnd(tail)) throw await explained(new Error(`ffmpeg exited ${code}`))
    },
    async kill() {
      child.kill('SIGKILL')
      await ended
    },
  }
}

export type EncoderProcess = ReturnType<typeof startEncoder>
