import { messageOf } from '@/host/ground'
import { validatePath } from '@/host/paths'
import { EngineError } from './settings'

export const newId = () => crypto.randomUUID().replaceAll('-', '').slice(0, 16)

/** Every answer of an engine is a record: a page tells a dead engine from failed work by its code. */
export async function answerOf<T extends object>(usualCode: string, work: () => Promise<T>) {
  try {
    return { ok: true as const, ...(await work()) }
  } catch (error) {
    const { code } = error as { code?: string }
    return { ok: false as const, error: messageOf(error), code: code ?? usualCode }
  }
}

/** A path that a page gives, resolved; one outside of the allowed folders is a wrong parameter. */
export const allowedPath = (path: unknown): Promise<string> =>
  validatePath(path as string).catch((error: Error) => {
    throw new EngineError(error.message, 'EPARAM')
  })
