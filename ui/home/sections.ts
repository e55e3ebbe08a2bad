import type { ComponentType } from 'react'

/** What a section with a screen of its own gets. */
interface HomeSectionProps {
  active: boolean
  visible: boolean
  onOpenProject: (path: string) => void
}

interface HomeSection {
  id: string
  label: string
  icon: string
  /** The kind of projects a section lists. */
  lists?: 'video' | 'graphic'
  /** A screen in place of the list. */
  Screen?: ComponentType<HomeSectionProps>
  /** Goes on living while another section shows. */
  keepsMounted?: boolean
}

/** In the order of the sidebar; a section is here only when it has something to show. */
export const HOME_SECTIONS: readonly HomeSection[] = [
  { id: 'startseite', label: 'Startseite', icon: 'home', lists: 'video' },
  { id: 'grafiken', label: 'Grafiken', icon: 'category', lists: 'graphic' },
]

export const sectionById = (id: string): HomeSection =>
  HOME_SECTIONS.find((section) => section.id === id) ??
  HOME_SECTIONS.find((section) => section.id === 'startseite')!
