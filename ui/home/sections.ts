import { type ComponentType, lazy } from 'react'
import type { HomeScreenProps } from '@/ui/ai/chat/home'

interface HomeSection {
  id: string
  label: string
  icon: string
  /** The kind of projects a section lists. */
  lists?: 'video' | 'graphic'
  /** A screen in place of the list. */
  Screen?: ComponentType<HomeScreenProps>
  /** Goes on living while another section shows. */
  keepsMounted?: boolean
}

/** Works for chats that nobody looks at too, so it loads by itself, after the first screen. */
const Chat = lazy(async () => {
  await new Promise((resolve) => requestIdleCallback(resolve, { timeout: 1000 }))
  return { default: (await import('@/ui/ai/chat/home')).HomeChat }
})

const Saved = lazy(async () => ({ default: (await import('@/ui/ai/chat/home')).HomeSaved }))

/** In the order of the sidebar; a section is here only when it has something to show. */
export const HOME_SECTIONS: readonly HomeSection[] = [
  { id: 'ki-chat', label: 'KI-Chat', icon: 'chat_bubble', Screen: Chat, keepsMounted: true },
  { id: 'startseite', label: 'Startseite', icon: 'home', lists: 'video' },
  { id: 'grafiken', label: 'Grafiken', icon: 'category', lists: 'graphic' },
  { id: 'gespeichert', label: 'Gespeichert', icon: 'bookmarks', Screen: Saved },
]

export const sectionById = (id: string): HomeSection =>
  HOME_SECTIONS.find((section) => section.id === id) ??
  HOME_SECTIONS.find((section) => section.id === 'startseite')!
