import { inWords } from '@/common/reasons'
import { untilAborted } from './abort'

/** Hundreds can fail alike, as on a full disk: three are told of, and the others counted. */
export function fewOf(sentences: readonly string[]): string {
  const more = sentences.length - 3
  return [...sentences.slice(0, 3), ...(more > 0 ? [`Ebenso ${more} weitere.`] : [])].join(' ')
}

/** Where one fails, the others are done all the same; answers how many were, also before a stop, and why the rest was not. */
export async function doEach<Item extends { title?: string | null; name?: string | null }>(
  items: readonly Item[],
  work: (item: Item, index: number) => Promise<unknown>,
  { signal, report }: { signal?: AbortSignal; report?(percent: number, name: string): void } = {},
) {
  let done = 0
  const left: string[] = []
  for (const [i, item] of items.entries()) {
    if (signal?.aborted) break
    const name = item.title || item.name || 'Unbenannt'
    report?.(Math.round((i / items.length) * 100), name)
    try {
      await untilAborted(work(item, i), signal)
      done++
    } catch (error) {
      const named = items.length > 1 ? `„${name}“ wurde ausgelassen: ` : ''
      if (!signal?.aborted) left.push(named + inWords(error))
    }
  }
  return { done, left: fewOf(left) }
}
