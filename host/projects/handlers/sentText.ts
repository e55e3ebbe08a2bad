import { createTextReceiver, type TextChange } from '@/host/bridge/longText'
import type { Sender } from '@/host/handlers'

const receivers = new WeakMap<Sender, ReturnType<typeof createTextReceiver>>()

/** A long text as the page has it; null when an earlier one that it goes back to never came. */
export function textFrom(page: Sender, change: TextChange): string | null {
  const receive = receivers.get(page) ?? createTextReceiver()
  receivers.set(page, receive)
  return receive(change)
}
