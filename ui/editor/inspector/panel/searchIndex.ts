import { type InspectorCategory, SHAPE_INSPECTOR, type TabOf, TEXT_SUBCATEGORIES } from '@/common/panels'

/** Words that lead from the search field to a place of the inspector. */
type SearchIndexEntry = {
  [Category in InspectorCategory]: { category: Category; sub?: TabOf<Category> }
}[InspectorCategory] & { keywords: readonly string[] }

const words = (text: string) => text.split(/\s+/)
const ofTexts = (sub: TabOf<typeof TEXT_SUBCATEGORIES>, keywords: string): SearchIndexEntry => ({
  category: TEXT_SUBCATEGORIES,
  sub,
  keywords: words(keywords),
})

const ofShapes = (sub: TabOf<typeof SHAPE_INSPECTOR>, keywords: string): SearchIndexEntry => ({
  category: SHAPE_INSPECTOR,
  sub,
  keywords: words(keywords),
})

const GRADING =
  'farbe farbton sättigung temperatur tönung belichtung kontrast lichter schatten dynamik hsl farbkurven kurven lut look looks farbräder tiefen mitten grading farbkorrektur weißabgleich abgleich referenz vignette verblassen automatische gesichter hsl-sekundär farbton-kurven farbabgleich ganzes projekt helle details'

const INSPECTOR_SEARCH_INDEX: readonly SearchIndexEntry[] = [
  {
    category: 'video',
    sub: 'simple',
    keywords: words(
      'musik rhythmus transform position skalierung größe rotation drehung deckkraft opacity audio to keyframes bewegung verfolgen tracking folgen 3d raum',
    ),
  },
  { category: 'video', sub: 'effekte', keywords: words('effekte effekt filter preset unschärfe blur') },
  {
    category: 'video',
    sub: 'layer',
    keywords: words('mischmodus blend ebene multiplizieren aufhellen mischen matte'),
  },
  {
    category: 'video',
    sub: 'frame',
    keywords: words(
      'zuschnitt zuschneiden crop bildformat einpassung ausfüllen spiegeln aufteilung splitscreen hintergrund unscharfer unscharf ränder box rundung ecken begrenzen masken maskenform gezeichnete ankerpunkt',
    ),
  },
  {
    category: 'video',
    sub: 'quality',
    keywords: words(
      'qualität bild verbessern schärfe klarheit kontrast entrauschen licht flimmern retusche bewegungsunschärfe stabilisierung stabilisieren wackeln auto-reframe hintergrund objekt entfernen komprimierung lip-sync ki-hochskalierung upscaler radieren ersetzen erweitern freistellen skizze ausmalen',
    ),
  },
  {
    category: 'video',
    sub: 'styles',
    keywords: words(GRADING),
  },
  {
    category: 'audio',
    sub: 'einfach',
    keywords: words(
      'ton audio lautstärke volume pegel balance pan stumm einblenden ausblenden fade ducking sprache musik lautheit lufs clip-typ ein-/ausblenden auto-ducking',
    ),
  },
  {
    category: 'audio',
    sub: 'optimierung',
    keywords: words(
      'rauschen denoise stimme isolieren verbessern bass und höhen equalizer eq kompressor hall reverb echo delay sättigung tonhöhe pitch kanäle mono stereo entfernen optimieren klonen voice cloning auto-remix spuren trennen tauschen übersetzung übersetzen ton zum bild',
    ),
  },
  {
    category: 'speed',
    sub: 'standard',
    keywords: words(
      'geschwindigkeit speed tempo zeitlupe zeitraffer kurve ramp rampe rückwärts umkehren geschwindigkeitskurve weiche',
    ),
  },
  {
    category: 'speed',
    sub: 'transitions',
    keywords: words('geschwindigkeitseffekte flash-zoom glitch whip-blur schockwelle'),
  },
  {
    category: 'animation',
    sub: 'uebergang',
    keywords: words(
      'übergang überblendung kreuzblende schwarzblende weißblende transition schnitt wischen schieben',
    ),
  },
  { category: 'animation', sub: 'einblenden', keywords: words('animation einblenden zeitverlauf') },
  { category: 'animation', sub: 'ausblenden', keywords: words('ausblenden') },
  { category: 'animation', sub: 'kombo', keywords: ['kombo'] },
  { category: 'animation', sub: 'schleife', keywords: words('schleife loop') },
  ofTexts(
    'inhalt',
    'text inhalt titel transform position skalierung rotation drehung deckkraft rahmen zeilen spalten textbox pfad bogen kreis welle spirale wortfarbe einzelne wörter ankerpunkt textrahmen',
  ),
  ofTexts(
    'stil',
    'stil vorlage schrift schriftart font größe fett kursiv farbe verlauf kontur rand outline schatten leuchten glow hintergrund kasten box zeilenhöhe zeichenabstand form und tiefe 3d',
  ),
  ofTexts(
    'animation',
    'animation einblenden ausblenden kombo schleife schreibmaschine typewriter nacheinander wörter zeitverlauf durchlaufen feste zeiten audio to keyframes bewegung verfolgen tracking',
  ),
  ofTexts('animator', 'animator buchstaben zeichen stagger wave'),
  ofTexts('effekte', 'effekte effekt filter preset unschärfe blur'),
  ofShapes(
    'form',
    'form art größe breite höhe ecken radius füllung farbe verlauf kontur strich gestrichelt transform position skalierung rotation deckkraft neigung anker verformung',
  ),
  ofShapes(
    'pfad',
    'pfad trim path repeater kopien merge pfad-modifikatoren zig zag offset twist wiggle round corners partikel gruppen',
  ),
  ofShapes(
    'wirkung',
    'wirkung effekte schatten shadow glow blur unschärfe mischmodus blend mischen maskenform gezeichnete masken',
  ),
  ofShapes(
    'bewegung',
    'bewegung animation einblenden ausblenden schleife ausdrücke expressions wiggle zeitverlauf verfolgen tracking',
  ),
  ofShapes('effekte', 'effekte effekt filter preset'),
  ofShapes('styles', GRADING),
]

/**
 * The first place of these categories that has the text, none when the current one has it too.
 * Words that begin with it count before those that only hold it.
 */
export function findSearchPlace(
  search: string,
  categories: readonly string[],
  current: { category: string; tab?: string },
): SearchIndexEntry | null {
  if (!search.trim()) return null
  const wanted = words(search.trim().toLowerCase())
  const having = (fits: (keyword: string, word: string) => boolean) =>
    INSPECTOR_SEARCH_INDEX.filter(
      ({ category, keywords }) =>
        categories.includes(category) &&
        wanted.every((word) => keywords.some((keyword) => fits(keyword, word))),
    )
  const beginning = having((keyword, word) => keyword.startsWith(word))
  const found = beginning.length > 0 ? beginning : having((keyword, word) => keyword.includes(word))
  const isHere = found.some(
    ({ category, sub }) => category === current.category && (!sub || sub === current.tab),
  )
  return isHere ? null : (found[0] ?? null)
}
