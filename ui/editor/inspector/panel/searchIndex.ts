import { SHAPE_INSPECTOR, TEXT_SUBCATEGORIES } from '@/common/panels'

/** Words that lead from the search field to a place of the inspector. */
interface SearchIndexEntry {
  category: string
  sub?: string
  keywords: readonly string[]
}

const words = (text: string) => text.split(' ')
const ofTexts = (sub: string, keywords: string): SearchIndexEntry => ({
  category: TEXT_SUBCATEGORIES,
  sub,
  keywords: words(keywords),
})

const ofShapes = (sub: string, keywords: string): SearchIndexEntry => ({
  category: SHAPE_INSPECTOR,
  sub,
  keywords: words(keywords),
})

const INSPECTOR_SEARCH_INDEX: readonly SearchIndexEntry[] = [
  {
    category: 'video',
    sub: 'simple',
    keywords: words(
      'audio keyframes musik rhythmus transform position skalierung größe rotation drehung deckkraft opacity',
    ),
  },
  { category: 'video', sub: 'effekte', keywords: words('effekte effekt filter preset unschärfe blur') },
  { category: 'video', sub: 'layer', keywords: words('mischmodus blend ebene multiplizieren aufhellen') },
  {
    category: 'video',
    sub: 'quality',
    keywords: words('qualität verbessern schärfe klarheit kontrast'),
  },
  {
    category: 'video',
    sub: 'frame',
    keywords: words(
      'zuschnitt zuschneiden crop bildformat einpassung ausfüllen spiegeln aufteilung splitscreen hintergrund unscharfer unscharf ränder box rundung ecken',
    ),
  },
  {
    category: 'video',
    sub: 'styles',
    keywords: words(
      'farbe farbton sättigung temperatur tönung belichtung kontrast lichter schatten dynamik hsl farbkurven kurven lut look looks farbräder tiefen mitten grading farbkorrektur weißabgleich abgleich referenz vignette verblassen',
    ),
  },
  {
    category: 'audio',
    sub: 'einfach',
    keywords: words(
      'ton audio lautstärke volume pegel balance pan stumm einblenden ausblenden fade ducking sprache musik lautheit lufs',
    ),
  },
  {
    category: 'audio',
    sub: 'optimierung',
    keywords: words(
      'rauschen denoise stimme isolieren verbessern bass höhen equalizer eq kompressor hall reverb echo delay sättigung tonhöhe pitch kanäle mono stereo',
    ),
  },
  {
    category: 'speed',
    sub: 'standard',
    keywords: words('geschwindigkeit speed tempo zeitlupe zeitraffer kurve ramp rampe rückwärts umkehren'),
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
  { category: 'animation', sub: 'einblenden', keywords: words('animation einblenden') },
  { category: 'animation', sub: 'ausblenden', keywords: words('ausblenden') },
  { category: 'animation', sub: 'schleife', keywords: words('schleife loop') },
  ofTexts(
    'inhalt',
    'text inhalt titel transform position skalierung rotation drehung deckkraft rahmen zeilen spalten textbox pfad bogen kreis welle spirale wortfarbe wörter',
  ),
  ofTexts(
    'stil',
    'stil vorlage schrift schriftart font größe fett kursiv farbe verlauf kontur rand outline schatten leuchten glow hintergrund kasten box zeilenhöhe zeichenabstand tiefe 3d',
  ),
  ofTexts(
    'animation',
    'animation einblenden ausblenden kombo schleife schreibmaschine typewriter nacheinander',
  ),
  ofTexts('animator', 'animator buchstaben zeichen stagger wave'),
  ofShapes(
    'form',
    'form art größe breite höhe ecken radius füllung farbe verlauf kontur strich gestrichelt transform position skalierung rotation deckkraft neigung anker verformung',
  ),
  ofShapes(
    'pfad',
    'pfad trim repeater kopien merge modifikatoren zig zag offset twist wiggle round corners partikel gruppen',
  ),
  ofShapes('wirkung', 'wirkung effekte schatten shadow glow blur unschärfe mischmodus blend maske'),
  ofShapes('bewegung', 'bewegung animation einblenden ausblenden schleife ausdrücke expression wiggle'),
]

/** The first place of these categories that has the text, none when the current one has it too. */
export function findSearchPlace(
  search: string,
  categories: readonly string[],
  current: { category: string; tab?: string },
): SearchIndexEntry | null {
  const wanted = search.trim().toLowerCase()
  if (!wanted) return null
  const found = INSPECTOR_SEARCH_INDEX.filter(
    ({ category, keywords }) =>
      categories.includes(category) && keywords.some((keyword) => keyword.includes(wanted)),
  )
  const isHere = found.some(
    ({ category, sub }) => category === current.category && (!sub || sub === current.tab),
  )
  return isHere ? null : (found[0] ?? null)
}
