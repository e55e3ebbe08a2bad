import { TEXT_BOX_STYLES } from '../text/boxes'
import { TEXT_EFFECT_PRESETS } from '../text/effects'
import { choice, color, number, onOff, type PropertyRow, words } from './propertyRows'

export interface TextLookRow {
  /** What a style sets that doesn't name it; without it, such a style leaves the text as it is. */
  unnamed?: string | number | boolean | null
  /** Belongs to the place of a text, which no style changes. */
  isPlace?: true
  /** Whoever writes over a title sees it in his own words too. */
  isFont?: true
}

const named = (list: readonly { id: string; name: string }[]) =>
  Object.fromEntries(list.map(({ id, name }) => [id, name]))

const GRADIENT = { fillGradientEnabled: true }
const OUTLINE = { outlineWidth: 4 }
const INNER_LINE = { ...OUTLINE, innerLineEnabled: true }
const SHADOW = { shadowEnabled: true }
const GLOW = { glowEnabled: true }
const BOX = { bgBoxEnabled: true }
const DEPTH = { extrusionDepth: 8 }

/**
 * What a title looks like, with the values that it is drawn with while nobody chose others. The inspector, saved styles,
 * the assistant and whoever draws or writes titles read these rows.
 */
export const TEXT_LOOK = {
  fontFamily: { ...words('Schriftart', 'Inter'), isFont: true },
  fontWeight: { ...number('Schriftstärke', '', 700, [100, 900], 100), isFont: true },
  fontStyle: {
    ...choice('Schriftstil', 'normal', { normal: 'Normal', italic: 'Kursiv' }),
    unnamed: 'normal',
    isFont: true,
  },
  textDecoration: {
    ...choice('Linie', 'none', {
      none: 'Ohne',
      underline: 'Unterstrichen',
      'line-through': 'Durchgestrichen',
    }),
    unnamed: 'none',
    isFont: true,
  },
  fontSize: { ...number('Schriftgröße', 'px', 48, [8, 400]), isFont: true },
  textAlign: {
    ...choice('Ausrichtung', 'center', {
      left: 'Linksbündig',
      center: 'Zentriert',
      right: 'Rechtsbündig',
      justify: 'Blocksatz',
    }),
    isPlace: true,
    isFont: true,
  },
  lineHeight: { ...number('Zeilenhöhe', '×', 1.2, [0.5, 3], 0.05), isFont: true },
  letterSpacing: { ...number('Zeichenabstand', 'px', 0, [-20, 100]), isFont: true },
  textTransform: {
    ...choice('Schreibweise', 'none', {
      none: 'Wie geschrieben',
      uppercase: 'GROSSBUCHSTABEN',
      lowercase: 'kleinbuchstaben',
      capitalize: 'Wortanfänge Groß',
    }),
    unnamed: 'none',
    isFont: true,
  },

  color: { ...color('Schriftfarbe', '#ffffff'), isFont: true },
  colorOpacity: { ...number('Deckkraft der Schrift', '%', 100, [0, 100]), unnamed: 100 },
  fillGradientEnabled: { ...onOff('Verlauf'), unnamed: false },
  fillGradientTop: { ...color('Verlauf oben', '#ffffff'), needs: GRADIENT },
  fillGradientBottom: { ...color('Verlauf unten', '#6aa7ff'), needs: GRADIENT },
  textEffect: {
    ...choice('Effekt', '', { '': 'Ohne', ...named(Object.values(TEXT_EFFECT_PRESETS).flat()) }),
    unnamed: null,
  },

  outlineWidth: { ...number('Konturbreite', 'px', 0, [0, 60], 0.5), unnamed: 0 },
  outlineColor: { ...color('Konturfarbe', '#000000'), unnamed: '#000000', needs: OUTLINE },
  outlineOpacity: { ...number('Deckkraft der Kontur', '%', 100, [0, 100]), unnamed: 100, needs: OUTLINE },
  paintOrder: {
    ...choice('Lage der Kontur', 'stroke fill', {
      'stroke fill': 'Um die Schrift',
      'fill stroke': 'Über der Schrift',
    }),
    unnamed: 'stroke fill',
    needs: OUTLINE,
  },
  innerLineEnabled: { ...onOff('Innere Linie'), unnamed: false, needs: OUTLINE },
  innerLineWidth: { ...number('Linienbreite', 'px', 1, [1, 30]), needs: INNER_LINE },
  innerLineColor: { ...color('Linienfarbe', '#000000'), needs: INNER_LINE },

  shadowEnabled: { ...onOff('Schatten'), unnamed: false },
  shadowColor: { ...color('Schattenfarbe', '#000000'), unnamed: '#000000', needs: SHADOW },
  shadowOpacity: { ...number('Deckkraft des Schattens', '%', 50, [0, 100]), unnamed: 0, needs: SHADOW },
  shadowX: { ...number('Versatz X', 'px', 0, [-100, 100]), unnamed: 0, needs: SHADOW },
  shadowY: { ...number('Versatz Y', 'px', 0, [-100, 100]), unnamed: 0, needs: SHADOW },
  shadowBlur: { ...number('Weichheit', 'px', 0, [0, 100]), unnamed: 0, needs: SHADOW },

  glowEnabled: { ...onOff('Leuchten'), unnamed: false },
  glowColor: { ...color('Leuchtfarbe', '#5ea2ff'), unnamed: '#00ffd5', needs: GLOW },
  glowIntensity: { ...number('Stärke des Leuchtens', '%', 50, [0, 100]), unnamed: 0, needs: GLOW },
  glowRadius: { ...number('Reichweite des Leuchtens', 'px', 0, [0, 150]), unnamed: 0, needs: GLOW },
  glowLayers: {
    ...number('Lagen des Leuchtens', '', 1, [1, 8]),
    unnamed: 1,
    needs: { ...GLOW, glowRadius: 20 },
  },

  bgBoxEnabled: { ...onOff('Hintergrund'), unnamed: false },
  bgBoxColor: { ...color('Hintergrundfarbe', '#000000'), unnamed: '#000000', needs: BOX },
  bgBoxOpacity: { ...number('Deckkraft des Hintergrunds', '%', 80, [0, 100]), unnamed: 80, needs: BOX },
  bgBoxRadius: { ...number('Eckenradius', 'px', 12, [0, 100]), unnamed: 8, needs: BOX },
  bgBoxPaddingX: { ...number('Rand waagerecht', 'px', 24, [0, 200]), unnamed: 16, needs: BOX },
  bgBoxPaddingY: { ...number('Rand senkrecht', 'px', 12, [0, 200]), unnamed: 8, needs: BOX },
  bgBoxPerLine: { ...onOff('Ein Hintergrund pro Zeile'), unnamed: false, needs: BOX },
  bgBoxFollowsWords: { ...onOff('Wächst mit den Wörtern'), unnamed: false, needs: BOX },

  backgroundShape: { ...choice('Form', 'none', named(TEXT_BOX_STYLES)), unnamed: 'none' },
  backgroundColor: { ...color('Formfarbe', 'transparent'), unnamed: 'transparent' },
  extrusionDepth: { ...number('Tiefe', 'px', 0, [0, 60]), unnamed: 0 },
  materialColor: { ...color('Seitenfarbe', '#333333'), unnamed: '#333333', needs: DEPTH },
  bevelDepth: { ...number('Abschrägung', 'px', 0, [0, 20]), unnamed: 0, needs: DEPTH },
} satisfies Record<string, PropertyRow & TextLookRow>

export type TextLookName = keyof typeof TEXT_LOOK

const ROWS: Readonly<Record<TextLookName, PropertyRow & TextLookRow>> = TEXT_LOOK

export const textLookWhere = (test: (row: TextLookRow) => unknown): TextLookName[] =>
  (Object.keys(ROWS) as TextLookName[]).filter((name) => test(ROWS[name]))

type Chosen<Value> = Value extends number ? number : Value extends boolean ? boolean : string

/** The look of a title as far as somebody chose it. */
export type TextLook = { [Name in TextLookName]?: Chosen<(typeof TEXT_LOOK)[Name]['initial']> }
