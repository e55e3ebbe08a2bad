import { bundledWeightsOf, type FontWeight, primaryFontFamily } from '@/common/fonts'
import { snapFontWeights } from './weights'

/** Faces asked for in this page by family: "700", or "i700" for an italic. */
const loadedFontFaces = new Map<string, Set<string>>()
export const loadedFamilies = (): string[] => [...loadedFontFaces.keys()]

const faceKey = (weight: number, italic: boolean) => (italic ? `i${weight}` : String(weight))

export const missingFontWeights = (name: string, weights: readonly number[], italic: boolean): number[] =>
  weights.filter((weight) => !loadedFontFaces.get(name)?.has(faceKey(weight, italic)))

function markFontWeightsLoaded(name: string, weights: readonly number[], italic: boolean) {
  const faces = loadedFontFaces.get(name) ?? new Set()
  for (const weight of weights) faces.add(faceKey(weight, italic))
  loadedFontFaces.set(name, faces)
}

/** The service that offers the faces that do not ship. */
const FONT_SERVICE = import.meta.env?.VITE_FONT_SERVICE_URL ?? 'https://fonts.googleapis.com'

function serviceUrl(family: string, axes: string): string {
  const name = encodeURIComponent(family).replaceAll('%20', '+')
  return `${FONT_SERVICE}/css2?family=${name}${axes}&display=swap`
}

export function googleFontsUrl(family: string, weights: readonly number[], italic = false): string {
  const sorted = [...weights].sort((one, other) => one - other)
  const axes = italic
    ? `ital,wght@${sorted.map((weight) => `1,${weight}`).join(';')}`
    : `wght@${sorted.join(';')}`
  return serviceUrl(family, `:${axes}`)
}

const appendStylesheet = (address: string, mark?: string): Promise<boolean> =>
  new Promise((resolve) => {
    const link = document.createElement('link')
    link.rel = 'stylesheet'
    link.href = address
    if (mark) link.dataset[mark] = 'true'
    link.onload = () => resolve(true)
    link.onerror = () => resolve(false)
    document.head.append(link)
  })

let bundledSheet: Promise<boolean> | undefined

/** Makes the shipped faces known to the page; answers whether that worked. */
function bundledSheetLoaded(): Promise<boolean> {
  if (typeof document === 'undefined') return Promise.resolve(false)
  bundledSheet ??= appendStylesheet('fonts/bundled-fonts.css', 'bundledFonts').then((loaded) => {
    if (!loaded)
      console.warn('[fonts] the bundled font stylesheet did not load — falling back to Google Fonts')
    return loaded
  })
  return bundledSheet
}

export async function ensureBundledFontFaces(): Promise<void> {
  await bundledSheetLoaded()
}

export interface FaceOptions {
  italic?: boolean
}

export async function loadFontFamily(
  family: string,
  weights: readonly FontWeight[] = [400],
  { italic = false }: FaceOptions = {},
): Promise<void> {
  const name = primaryFontFamily(family)
  if (!name || typeof document === 'undefined') return
  const wanted = missingFontWeights(name, snapFontWeights(name, weights), italic)
  if (wanted.length === 0) return
  const ships = bundledWeightsOf(name, italic)
  const hasShipped = wanted.some((weight) => ships.includes(weight)) && (await bundledSheetLoaded())
  const rest = hasShipped ? wanted.filter((weight) => !ships.includes(weight)) : wanted
  if (rest.length > 0) {
    // The service refuses the whole list when one weight is missing there.
    const found =
      (await appendStylesheet(googleFontsUrl(name, rest, italic))) ||
      (await appendStylesheet(serviceUrl(name, '')))
    if (!found) console.warn(`[fonts] could not load "${name}" from Google Fonts — check network / CSP`)
  }
  markFontWeightsLoaded(name, wanted, italic)
}

/** Waits until texts in these faces are drawn with their own shapes; letters beyond Latin ones come in files of their own. */
export async function ensureFontsReady(
  families: readonly string[],
  weights: readonly FontWeight[] = [400, 700],
  italics: readonly FontWeight[] = [],
  letters = '',
): Promise<void> {
  const names = [...new Set(families.map(primaryFontFamily))].filter(Boolean)
  if (names.length === 0) return
  await Promise.all(
    names.flatMap((name) => [loadFontFamily(name, weights), loadFontFamily(name, italics, { italic: true })]),
  )
  if (typeof document === 'undefined' || !document.fonts) return
  const faces = names.flatMap((name) => [
    ...snapFontWeights(name, weights).map((weight) => `${weight} 16px "${name}"`),
    ...snapFontWeights(name, italics).map((weight) => `italic ${weight} 16px "${name}"`),
  ])
  await Promise.all(
    faces.map((face) =>
      document.fonts.load(face, ` ${letters}`).catch((error: Error) => {
        console.warn(`[fonts] could not load ${face}: ${error.message}`)
      }),
    ),
  )
  await document.fonts.ready.catch(() => {})
}
