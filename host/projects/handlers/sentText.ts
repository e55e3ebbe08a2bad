import { getOrMake } from '@/common/basics'
import { createTextReceiver, type TextChange } from '@/host/bridge/longText'
import type { Sender } from '@/host/handlers'

const receivers = new WeakMap<Sender, ReturnType<typeof createTextReceiver>>()

/** A long text as the page has it; null when an earlier one that it goes back to never came. */
export const textFrom = (page: Sender, change: TextChange): string | null =>
  getOrMake(receivers, page, () => createTextReceiver())(change)
