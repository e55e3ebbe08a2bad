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
      const stop = () => void vision.stopAsking(questionId)
      signal?.addEventListener('abort', stop)
      const answer = await vision
        .ask({ ...question, questionId })
        .finally(() => signal?.removeEventListener('abort', stop))
      throwIfStopped()
      return answer
    },
  }
}
