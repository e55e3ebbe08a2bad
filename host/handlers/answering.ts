import type { Requests } from '@/host/bridge'
import { failed } from '@/host/ground'
import { endingWith } from '@/host/ground/process'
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

/** Like `handleAnswering`, for work that nobody needs once the page that asked for it has gone: its programs end too. */
export function handleForPage<M extends keyof Requests>(message: M, handler: Handler<M>) {
  handleAnswering(message, ((sender, ...args) =>
    endingWith(sender.gone, () => handler(sender, ...args))) as Handler<M>)
}
