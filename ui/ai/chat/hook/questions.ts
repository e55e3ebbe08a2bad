import { textIn } from '@/common/basics'
import { createStore } from '@/common/store'
import type { CraftQuestion, RunJob } from '@/making/runs'

/** The question that people have turned to last: the panel and the field speak of the same one. */
export const turnedTo = createStore<string | null>(null)

/** The one of several that is to be seen. */
export const questionInView = (open: readonly CraftQuestion[]): CraftQuestion | undefined =>
  open.find(({ id }) => id === turnedTo.get()) ?? open[0]

/** The language and shape of the film that asks: its request may have named others than the form. */
export const orderOf = (run: Pick<RunJob, 'kind' | 'brief'> | null) => {
  const { language, ratioId } = (run?.kind === 'auto' && run.brief) || {}
  return { language: textIn(language) || 'de', aspect: textIn(ratioId) || '16:9' }
}
