import { messageOf } from '@/common/basics'
import { createStore } from '@/common/store'
import type { LinkProgress } from '@/host/bridge'
import { useStoreSelector } from '@/ui/shell/store'
import type { AIChat, LinkAnswer, Slot } from '../../hook'
import { type LinkItem, newLinkItem, progressText } from './links'

export type Download = AIChat['attachLink']

interface ChatLinks {
  readonly items: readonly LinkItem[]
  /** How many have failed so far. */
  readonly failures: number
}

const NO_LINKS: ChatLinks = { items: [], failures: 0 }

/** Links of each chat and what became of them: they load on, whichever panel is in view. */
const chatLinks = createStore<Readonly<Record<string, ChatLinks>>>({})
export function useChatLinks(chatId: string) {
  const { items, failures } = useStoreSelector(chatLinks, (all) => all[chatId] ?? NO_LINKS)
  return { items, failures, loading: items.filter(({ error }) => error === null).length }
}

/** They load one after the other. */
let queue = Promise.resolve()

/** What is written about one chat's links, and what people do with them. */
export function linksOf(chatId: string, download: Download) {
  const set = (next: (links: ChatLinks) => ChatLinks) =>
    chatLinks.set((all) => ({ ...all, [chatId]: next(all[chatId] ?? NO_LINKS) }))
  const change = (id: number, fields: Partial<LinkItem>) =>
    set(({ items, ...more }) => ({
      ...more,
      items: items.map((item) => (item.id === id ? { ...item, ...fields } : item)),
    }))
  const remove = (id: number) =>
    set(({ items, ...more }) => ({ ...more, items: items.filter((item) => item.id !== id) }))

  async function load({ id, slot, url, stop: { signal } }: LinkItem, isLongFine = false): Promise<void> {
    if (signal.aborted) return
    change(id, { status: 'Startet…', error: null })
    const onProgress = (progress: LinkProgress) => change(id, { status: progressText(progress) })
    const answer = await download(slot, url, onProgress, { isLongFine, signal, chatId }).catch(
      (error: unknown): LinkAnswer => ({ ok: false, error: messageOf(error) }),
    )
    if (answer.ok || signal.aborted) return remove(id)
    change(id, { status: '', error: answer.error || 'Fehler', isLong: answer.isLong })
    set((links) => ({ ...links, failures: links.failures + 1 }))
  }

  return {
    remove,
    loadAnyway: (item: LinkItem) => void load(item, true),
    add(slot: Slot, urls: readonly string[]) {
      const added = urls.map((url) => newLinkItem(slot, url))
      set(({ items, ...more }) => ({ ...more, items: [...items, ...added] }))
      for (const item of added) queue = queue.then(() => load(item))
    },
  }
}
