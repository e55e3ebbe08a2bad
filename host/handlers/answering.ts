import type { Requests } from '@/host/bridge'
import { failed } from '@/host/ground'
import { type Handler, handle } from './registry'

/**
 * Like `handle`, for operations that answer a record: what goes wrong reaches the page as
 * `{ success: false, error }`, with `empty` beside it for operations that answer a list.
 */
export function handleAnswering<M extends keyof Requests>(
  message: M,
  handler: Handler<M>,
  empty: Partial<ReturnType<Requests[M]>> = {},
) {
  handle(message, (async (sender, ...args) => {
    try {
      return await handler(sender, ...args)
    } catch (error) {
      console.error(`[IPC] ${message}:`, error)
      return { ...failed(error), ...empty }
    }
  }) as Handler<M>)
}
