import { messageOf } from '@/common/basics'
import { isAbort } from '../../abort'
import type { WebSearchDeps } from '../deps/types'

/** The query by which a gateway tells the principles of these kinds of film. */
export function principlesQuery(keys: readonly string[] = []): string {
  const named = keys.map((key) => key.trim()).filter(Boolean)
  return named.length > 0 ? `?keys=${named.map(encodeURIComponent).join(',')}` : ''
}

/** Stands before every question to a model. */
export const principlesHead = (text: string): string =>
  text.trim() ? `Basic editing principles — follow them:\n${text.trim()}\n\n` : ''

/** Those that the run was given, also when they are empty; else what the gateway says. */
export async function loadPrinciples(
  { fetchPrinciples }: WebSearchDeps,
  given: string | undefined,
): Promise<string> {
  if (given !== undefined || !fetchPrinciples) return given ?? ''
  try {
    return await fetchPrinciples()
  } catch (error) {
    if (isAbort(error)) throw error
    console.warn('[webClipSearch] editing principles not fetched, going on without them:', messageOf(error))
    return ''
  }
}
