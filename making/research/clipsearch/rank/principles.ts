import { unlessStopped } from '@/making/model'

/** Stands before every question to a model. */
export const principlesHead = (text: string): string =>
  text.trim() ? `Basic editing principles — follow them:\n${text.trim()}\n\n` : ''

/** Without them the search goes on. */
export async function loadPrinciples(given: string | (() => Promise<string>) = ''): Promise<string> {
  if (typeof given === 'string') return given
  return given().catch(
    unlessStopped('', '[webClipSearch] editing principles not fetched, going on without them:'),
  )
}
