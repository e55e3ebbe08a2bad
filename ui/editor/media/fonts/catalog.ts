/*
 * Supplies the font catalogue and filters it for display. A stored catalogue that is fresh enough
 * is used directly; otherwise the source is asked, and a failure falls back to a stored copy or
 * the built-in fonts. Calls made while one is under way share its promise.
 */
import { messageOf, storedJson } from '@/common/basics'
import { FONT_LIBRARY, type FontLibraryEntry } from '@/common/fonts'

const FONT_CATALOG_CACHE_KEY = 'gfonts_catalog_v1'
/**
 * Thirty days in milliseconds.
 */
const FONT_CATALOG_MAX_AGE_MS = 30 * 24 * 60 * 60 * 1000

type Catalog = readonly FontLibraryEntry[]

interface CachedCatalog {
  fetchedAt: number
  fonts: FontLibraryEntry[]
}

/**
 * Storage may hold anything, so the shape is checked; a record without a font list or a numeric
 * time counts as none.
 */
function cached(): CachedCatalog | null {
  const stored = storedJson<CachedCatalog>(FONT_CATALOG_CACHE_KEY)
  return Array.isArray(stored?.fonts) && typeof stored.fetchedAt === 'number' ? stored : null
}

/**
 * Keeps the notice to one per page load.
 */
let isTold = false

/** The fonts that come with the editor; a service with more of them would be asked here. */
async function catalogSource(): Promise<Catalog> {
  if (!isTold)
    console.info(
      `[googleFontsCatalog] No Google Fonts key is configured: the built-in catalogue of ${FONT_LIBRARY.length} fonts is used. With a key, the full catalogue of about 1,700 families opens: https://developers.google.com/fonts/docs/developer_api`,
    )
  isTold = true
  return FONT_LIBRARY
}

let loading: Promise<Catalog> | null = null

async function load(): Promise<Catalog> {
  try {
    const fonts = await catalogSource()
    // The comparison is by identity: the built-in list is not stored, since it is at hand anyway.
    if (fonts !== FONT_LIBRARY)
      localStorage.setItem(FONT_CATALOG_CACHE_KEY, JSON.stringify({ fetchedAt: Date.now(), fonts }))
    return fonts
  } catch (error) {
    console.warn('[googleFontsCatalog] fetch failed:', messageOf(error))
    // Age does not matter here: after a failure even an expired copy is preferred to the built-in
    // list.
    return cached()?.fonts ?? FONT_LIBRARY
  }
}

export async function loadFontCatalog(): Promise<Catalog> {
  const known = cached()
  if (known && Date.now() - known.fetchedAt < FONT_CATALOG_MAX_AGE_MS) return known.fonts
  // Cleared once settled, so that a later call can ask again and does not get an old result for
  // good.
  loading ??= load().finally(() => {
    loading = null
  })
  return loading
}

export function shownFonts(
  fonts: Catalog,
  { category, search, favorites }: { category: string; search: string; favorites: readonly string[] },
): FontLibraryEntry[] {
  const wanted = search.trim().toLowerCase()
  // Three category ids are rules of their own; any other is compared with the font's category.
  // Favourites keep the order of the catalogue, not that in which they were starred.
  const isInCategory = (font: FontLibraryEntry) => {
    if (category === 'all') return true
    if (category === 'favorites') return favorites.includes(font.name)
    if (category === 'subtitle') return font.recommendedFor.includes('subtitle')
    return font.category === category
  }
  return fonts.filter(
    (font) =>
      isInCategory(font) &&
      (!wanted || font.name.toLowerCase().includes(wanted) || font.tags.some((tag) => tag.includes(wanted))),
  )
}
