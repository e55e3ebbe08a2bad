import type { Requests } from '@/host/bridge'
import { type Handler, handleAnswering } from '@/host/handlers'
import { refusalToWrite } from '../opening/currentProject'

/** Like `handleAnswering`, for what writes into the project that it names first, if any. */
export function handleWriting<M extends keyof Requests>(
  message: M,
  write: (...args: Parameters<Requests[M]>) => ReturnType<Requests[M]> | Promise<ReturnType<Requests[M]>>,
) {
  handleAnswering(message, (async (_, ...args) => {
    const refusal = args[0] ? await refusalToWrite(String(args[0])) : null
    return refusal ?? write(...args)
  }) as Handler<M>)
}
