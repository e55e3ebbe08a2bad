import { createStore } from '@/common/store'
import type { CraftQuestion } from '@/making/runs'

/** The question that people have turned to last: the panel and the field speak of the same one. */
export const turnedTo = createStore<string | null>(null)

/** The one of several that is to be seen. */
export const questionInView = (open: readonly CraftQuestion[]): CraftQuestion | undefined =>
  open.find(({ id }) => id === turnedTo.get()) ?? open[0]
