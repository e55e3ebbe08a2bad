/*
 * Lets the panel's search field look through the cards of the animation pages, and gives null for
 * every other category.
 */
import { TRANSITION_CATALOGUE, type TransitionEntry } from '@/ui/render/transitions'
import { presetsFor } from '../animation/slots'

/**
 * An empty or blank search matches every entry. The default for tag keeps the word "undefined" out
 * of the text.
 */
export const isTransitionFor = ({ nameDe, tag = '' }: TransitionEntry, search: string) =>
  `${nameDe} ${tag}`.toLowerCase().includes(search.trim().toLowerCase())

interface CardSearch {
  placeholder: string
  has(search: string): boolean
}

/** Where a page is full of cards, the panel's own field searches them first. */
export function cardSearchAt(category: string, tab: string | undefined): CardSearch | null {
  if (category !== 'animation') return null
  if (tab === 'uebergang')
    return {
      placeholder: 'Übergang suchen…',
      has: (search) => TRANSITION_CATALOGUE.some((entry) => isTransitionFor(entry, search)),
    }
  // Any other tab counts as a page of presets, even a missing one.
  return {
    placeholder: 'Animation suchen…',
    has: (search) => presetsFor(tab ?? '', search).length > 0,
  }
}
