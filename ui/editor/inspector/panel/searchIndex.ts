import { type InspectorCategory, SHAPE_INSPECTOR, type TabOf, TEXT_SUBCATEGORIES } from '@/common/panels'

const words = (text: string) => text.split(/\s+/)

const GRADING =
  'farbe farbton sättigung temperatur tönung belichtung kontrast lichter schatten dynamik hsl farbkurven kurven lut look looks farbräder tiefen mitten grading farbkorrektur weißabgleich abgleich referenz vignette verblassen automatische gesichter hsl-sekundär farbton-kurven farbabgleich ganzes projekt helle details'

/** Words that lead from the search field to a tab of the inspector. */
const KEYWORDS: { [Category in InspectorCategory]?: { [Tab in TabOf<Category>]?: string } } = {
  video: {
    simple:
      'musik rhythmus transform position skalierung größe rotation drehung deckkraft opacity audio to keyframes bewegung verfolgen tracking folgen 3d raum',
    effekte: 'effekte effekt filter preset unschärfe blur',
    layer: 'mischmodus blend ebene multiplizieren aufhellen mischen matte',
    frame:
      'zuschnitt zuschneiden crop bildformat einpassung ausfüllen spiegeln aufteilung splitscreen hintergrund unscharfer unscharf ränder box rundung ecken begrenzen masken maskenform gezeichnete ankerpunkt',
    quality:
      'qualität bild verbessern schärfe klarheit kontrast entrauschen licht flimmern retusche bewegungsunschärfe stabilisierung stabilisieren wackeln auto-reframe hintergrund objekt entfernen komprimierung lip-sync ki-hochskalierung upscaler radieren ersetzen erweitern freistellen skizze ausmalen',
    styles: GRADING,
  },
  audio: {
    einfach:
      'ton audio lautstärke volume pegel balance pan stumm einblenden ausblenden fade ducking sprache musik lautheit lufs clip-typ ein-/ausblenden auto-ducking',
    optimierung:
      'rauschen denoise stimme isolieren verbessern bass und höhen equalizer eq kompressor hall reverb echo delay sättigung tonhöhe pitch kanäle mono stereo entfernen optimieren klonen voice cloning auto-remix spuren trennen tauschen übersetzung übersetzen ton zum bild',
  },
  speed: {
    standard:
      'geschwindigkeit speed tempo zeitlupe zeitraffer kurve ramp rampe rückwärts umkehren geschwindigkeitskurve weiche',
    transitions: 'geschwindigkeitseffekte flash-zoom glitch whip-blur schockwelle',
  },
  animation: {
    uebergang:
      'übergang überblendung kreuzblende schwarzblende weißblende transition schnitt wischen schieben',
    einblenden: 'animation einblenden zeitverlauf',
    ausblenden: 'ausblenden',
    kombo: 'kombo',
    schleife: 'schleife loop',
  },
  [TEXT_SUBCATEGORIES]: {
    inhalt:
      'text inhalt titel transform position skalierung rotation drehung deckkraft rahmen zeilen spalten textbox pfad bogen kreis welle spirale wortfarbe einzelne wörter ankerpunkt textrahmen',
    stil: 'stil vorlage schrift schriftart font größe fett kursiv farbe verlauf kontur rand outline schatten leuchten glow hintergrund kasten box zeilenhöhe zeichenabstand form und tiefe 3d',
    animation:
      'animation einblenden ausblenden kombo schleife schreibmaschine typewriter nacheinander wörter zeitverlauf durchlaufen feste zeiten audio to keyframes bewegung verfolgen tracking',
    animator: 'animator buchstaben zeichen stagger wave',
    effekte: 'effekte effekt filter preset unschärfe blur',
  },
  [SHAPE_INSPECTOR]: {
    form: 'form art größe breite höhe ecken radius füllung farbe verlauf kontur strich gestrichelt transform position skalierung rotation deckkraft neigung anker verformung',
    pfad: 'pfad trim path repeater kopien merge pfad-modifikatoren zig zag offset twist wiggle round corners partikel gruppen',
    wirkung:
      'wirkung effekte schatten shadow glow blur unschärfe mischmodus blend mischen maskenform gezeichnete masken',
    bewegung:
      'bewegung animation einblenden ausblenden schleife ausdrücke expressions wiggle zeitverlauf verfolgen tracking',
    effekte: 'effekte effekt filter preset',
    styles: GRADING,
  },
}

const INSPECTOR_SEARCH_INDEX = Object.entries(KEYWORDS).flatMap(([category, tabs]) =>
  Object.entries<string>(tabs).map(([sub, keywords]) => ({ category, sub, keywords: words(keywords) })),
)

/**
 * The first place of these categories that has the text, none when the current one has it too.
 * Words that begin with it count before those that only hold it.
 */
export function findSearchPlace(
  search: string,
  categories: readonly string[],
  current: { category: string; tab?: string },
): { category: string; sub: string } | null {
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
  const isHere = found.some(({ category, sub }) => category === current.category && sub === current.tab)
  return isHere ? null : (found[0] ?? null)
}
