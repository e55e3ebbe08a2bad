import type { AutoBrief } from '@/making/auto'
import { isNewFilm } from '@/making/chat/reading'
import { getChatRun, pendingAutoOf } from '@/making/chat/records'
import type { RunnerArguments } from '@/making/runs'

type Order = Pick<RunnerArguments, 'brief'> & { prompt: string }

/** What a film is made of, in a chat where another one may have been stopped. */
export async function orderOf({ job, brief, resume }: RunnerArguments): Promise<Order> {
  const { chatId, prompt, projectPath } = job
  const stopped = resume ? null : pendingAutoOf(getChatRun(chatId))
  if (!stopped || !prompt) return { prompt, brief }
  const { autoRunId, prompt: before } = stopped
  const form = brief as unknown as AutoBrief
  // Ordered once more, it isn't made twice.
  if (prompt === before)
    return { prompt, brief: { ...brief, replaces: [autoRunId, ...(form.replaces ?? [])] } }

  // "Nimm das als Vorlage" wants the same film, made after what came along.
  const bringsReference = form.mix?.sources.length === 0
  if (!bringsReference || isNewFilm(form.reading)) return { prompt, brief }
  const { answeredOrder, createDefaultFs, loadManifest, orderRead } = await import('@/making/auto')
  const left = await loadManifest(createDefaultFs(), projectPath, autoRunId)
  if (!left) return { prompt, brief }
  const ordered = answeredOrder(left)
  const { orderSince, stillChosen } = await import('@/making/chat/standard')
  const { reference, mix, pipeline, crafting, reading = null } = form
  const changed = orderRead(orderSince(ordered, form, prompt, reading?.voice), reading)
  return {
    prompt: `${ordered.prompt}\nÄnderung: ${prompt}`,
    brief: {
      ...changed,
      reference,
      mix,
      pipeline,
      crafting,
      chosen: { fields: [...stillChosen(ordered, prompt), ...(changed.chosen?.fields ?? [])] },
      replaces: [autoRunId, ...(ordered.replaces ?? [])],
    },
  }
}
