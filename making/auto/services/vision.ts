import { withStop } from '@/common/async'
import { generateId } from '@/common/basics'
import { cancelError } from '@/making/model'
import type { VisionServices } from '../deps'

/** The models on this computer that see. When the run is stopped, they stop thinking too. */
export function visionServices(signal?: AbortSignal): VisionServices | null {
  const vision = globalThis.desktopApi?.vision
  if (!vision) return null
  const throwIfStopped = () => {
    if (signal?.aborted) throw cancelError()
  }
  return {
    ensure: () => vision.ensure(),
    async ask(question) {
      throwIfStopped()
      const questionId = generateId('picture')
      const stop = () => vision.stopAsking(questionId)
      const answer = await withStop(signal, stop, () => vision.ask({ ...question, questionId }))
      throwIfStopped()
      return answer
    },
  }
}
