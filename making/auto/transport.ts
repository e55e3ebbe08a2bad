import { askWorldJson, type QwenTransport, stoppable } from '@/making/model'
import type { StepControl } from '@/making/runs'
import type { AutoDeps } from './deps'

/** A way to the language model that ends with the run; null where there is no model. */
export const runTransport = (
  { qwen }: Pick<AutoDeps, 'qwen'>,
  { signal }: Pick<StepControl, 'signal'>,
): QwenTransport | null => (qwen ? stoppable(qwen, signal) : null)

export type AskJson = (question: { system: string; user: string }) => Promise<object | null>

/** One question that is answered with a JSON object, or not at all. */
export const askJsonWith = (transport: QwenTransport | null): AskJson | null =>
  transport && ((question) => askWorldJson({ ...question, transport }))
