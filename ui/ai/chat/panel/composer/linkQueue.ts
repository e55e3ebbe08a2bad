import { messageOf } from '@/common/basics'
import { createStore } from '@/common/store'
import type { LinkProgress } from '@/host/bridge'
import { useStoreSelector } from '@/ui/shell/store'
import type { AIChat, LinkAnswer, Slot } from '../../hook'
import { type LinkItem, newLinkItem, progressText } from './links'
import { setWaiting } from './written'

export type Download = AIChat['attachLink']

const NO_LINKS: readonly LinkItem[] = []

/** Links of each chat and what became of them: they load on, whichever panel is in view. */
const chatLinks = createStore<Readonly<Record<string, typeof NO_LINKS>>>({})
export function useChatLinks(chatId: string) {
  const items = useStoreSelector(chatLinks, (all) => all[chatId] ?? NO_LINKS)
  return { items, loading: items.filter(({ error }) => error === null).length }
}

/** They load one after the other. */
let queue = Promise.resolve()

/** What is written about one chat's links, and what people do with them. */
export function linksOf(chatId: string, download: Download) {
  const set = (next: (items: typeof NO_LINKS) => typeof NO_LINKS) =>
    chatLinks.set((all) => ({ ...all, [chatId]: next(all[chatId] ?? NO_LINKS) }))
  const change = (id: number, fields: Partial<LinkItem>) =>
    set((items) => items.map((item) => (item.id === id ? { ...item, ...fields } : item)))
  const remove = (id: number) => set((items) => items.filter((item) => item.id !== id))

  async function load({ id, slot, url, stop: { signal } }: LinkItem, isLongFine = false): Promise<void> {
    if (signal.aborted) return
    change(id, { status: 'Startet…', error: null })
    const onProgress = (progress: LinkProgress) => change(id, { status: progressText(progress) })
    const answer = await download(slot, url, onProgress, { isLongFine, signal, chatId }).catch(
      (error: unknown): LinkAnswer => ({ ok: false, error: messageOf(error) }),
    )
    if (answer.ok || signal.aborted) return remove(id)
    // What to do with a message that waits for it is the user's to say.
    setWaiting(chatId, null)
    change(id, { status: '', error: answer.error || 'Fehler', isLong: answer.isLong })
  }

  return {
    remove,
    loadAnyway: (item: LinkItem) => void load(item, true),
    add(slot: Slot, urls: readonly string[]) {
      const added = urls.map((url) => newLinkItem(slot, url))
      set((items) => [...items, ...added])
      for (const item of added) queue = queue.then(() => load(item))
    },
  }
}
