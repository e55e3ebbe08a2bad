/*
 * Keeps starred ids per kind in one stored record. The record is read on first use and held in
 * memory; each toggle changes it and writes it back whole.
 */
import { storedJson, storeJson } from '@/common/basics'

const KEY = 'editor_favorites'

/**
 * Starting kinds for an empty store. Others work too, as a missing list counts as empty and is
 * created by the first toggle.
 */
const KINDS = [
  'transitions',
  'filters',
  'effects',
  'music',
  'sfx',
  'templates',
  'stockVideos',
  'stockImages',
  'stockAudio',
  'stickers',
  'text',
  'media',
]

type FavoritesRecord = Record<string, string[]>

let record: FavoritesRecord | null = null
const favorites = () =>
  (record ??= storedJson<FavoritesRecord>(KEY) ?? Object.fromEntries(KINDS.map((kind) => [kind, []])))

/** Starred items of the browsing tabs, the same in every project. */
export const FavoritesManager = {
  /** Whether the item is a favourite afterwards. */
  toggleFavorite(id: string, kind: string): boolean {
    const list = favorites()[kind] ?? []
    const isOn = !list.includes(id)
    // The list is replaced, not altered, so lists handed out earlier stay as they were.
    favorites()[kind] = isOn ? [...list, id] : list.filter((other) => other !== id)
    storeJson(KEY, favorites())
    return isOn
  },
  isFavorite: (id: string, kind: string): boolean => favorites()[kind]?.includes(id) ?? false,
  getFavorites: (kind: string): string[] => favorites()[kind] ?? [],
}
