import { createGate, withPatience } from '@/common/async'
import { messageOf, oneLine } from '@/common/basics'
import {
  defaultFetchBytes,
  type FetchBytes,
  type Fetched,
  lookupCommons,
  lookupWikipedia,
  searchWikipedia,
} from '@/making/lookup'
import { unlessStopped } from '@/making/model'
import { downloadPicture, listTitle } from '@/making/research'
import type { OutsideMedia, Slot } from '../types'

const RETRY_MS = [2000, 4000, 8000]
const TOO_MANY = /\b429\b|too many requests/i

const inTurn = createGate()

/** The encyclopedia answers one question at a time, and rests when it says so. */
export function wikimediaTurn(fetchBytes: FetchBytes): FetchBytes {
  const patience = {
    pauses: RETRY_MS,
    isPassing: (error: unknown) => TOO_MANY.test(messageOf(error)),
    isBusy: (answer: Fetched) => !answer.ok && TOO_MANY.test(answer.error),
  }
  return (address) => inTurn(() => withPatience(() => fetchBytes(address), patience))
}

/** A picture of the encyclopedia or its archive; null without one. */
export async function webImage(slot: Slot, projectPath: string): Promise<OutsideMedia | null> {
  const plain = defaultFetchBytes()
  if (!plain) return null
  const fetchBytes = wikimediaTurn(plain)
  const query = slot.query ?? ''
  const title = listTitle(slot)
  const page = async (name: string) =>
    name ? ((await lookupWikipedia(name, { fetchBytes }))?.picture ?? null) : null
  const tries = [
    async () => (title === oneLine(slot.list_item) ? null : page(title)),
    () => page(oneLine(slot.named)),
    () => lookupCommons(query, { fetchBytes, whole: false }),
    async () => (await searchWikipedia(query, { fetchBytes }))?.picture ?? null,
  ]
  for (const look of tries) {
    const found = await look().catch(unlessStopped(null))
    if (!found?.url) continue
    const { hash: _, ...file } = await downloadPicture(projectPath, found.url, fetchBytes)
    return { ...file, type: 'image', duration: 0, title: query, attribution: found.credit }
  }
  return null
}
