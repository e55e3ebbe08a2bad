import { isMainThread, parentPort, workerData } from 'node:worker_threads'
import { messageOf } from '@/common/basics'
import { startEncoder } from '../encoding/encoderProcess'
import { createMixer, emptyPicture, type MixPlan } from './mixer'

/** Mixes a part of a film in a thread of its own: the host must go on answering its pages. */

export interface MixJob extends MixPlan {
  isMix: true
  program: string
  /** FFmpeg's arguments; it finds raw pictures in its input. */
  encodeArgs: readonly string[]
}

export type MixNews = 'frame' | 'done' | { error: string; code?: string }

/** This file as the host finds it, to start a thread from. */
export const threadFile = import.meta.filename

async function run({ program, encodeArgs, ...plan }: MixJob) {
  const tell = (news: MixNews) => parentPort!.postMessage(news)
  const mixer = createMixer(program, plan)
  const encoder = startEncoder(program, encodeArgs)
  // One is filled while the encoder still reads the other.
  const pictures = [0, 1].map(() => emptyPicture(plan.film, plan.light))
  const stop = () => Promise.all([mixer.close(), encoder.kill()])
  let isStopped = false
  parentPort!.once('message', async () => {
    isStopped = true
    await stop()
    tell('done')
  })
  try {
    let written: Promise<unknown> = Promise.resolve()
    for (let i = 0; i < plan.frames.length && !isStopped; i++) {
      const picture = pictures[i % 2]!
      await mixer.mix(i, picture)
      await written
      written = encoder.write(new Uint8Array(picture.buffer))
      written.catch(() => {})
      tell('frame')
    }
    await written
    await encoder.finish()
    if (!isStopped) tell('done')
  } catch (error) {
    if (isStopped) return
    await stop()
    tell({ error: messageOf(error), code: (error as NodeJS.ErrnoException).code })
  }
}

if (!isMainThread && (workerData as MixJob | null)?.isMix) await run(workerData)
