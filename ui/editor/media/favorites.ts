const KEY = 'editor_favorites'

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

function readFavorites(): FavoritesRecord {
  try {
    const stored = JSON.parse(localStorage.getItem(KEY) ?? 'null')
    if (stored && typeof stored === 'object') return stored
  } catch (error) {
    console.error('[FavoritesManager] Error loading favorites:', error)
  }
  return Object.fromEntries(KINDS.map((kind) => [kind, []]))
}

let record: FavoritesRecord | null = null
const favorites = () => (record ??= readFavorites())

/** Starred items of the browsing tabs, the same in every project. */
export const FavoritesManager = {
  /** Whether the item is a favourite afterwards. */
  toggleFavorite(id: string, kind: string): boolean {
    const list = favorites()[kind] ?? []
    const isOn = !list.includes(id)
    favorites()[kind] = isOn ? [...list, id] : list.filter((other) => other !== id)
    try {
      localStorage.setItem(KEY, JSON.stringify(favorites()))
    } catch (error) {
      console.error('[FavoritesManager] Error saving favorites:', error)
    }
    return isOn
  },
  isFavorite: (id: string, kind: string): boolean => favorites()[kind]?.includes(id) ?? false,
  getFavorites: (kind: string): string[] => favorites()[kind] ?? [],
}
