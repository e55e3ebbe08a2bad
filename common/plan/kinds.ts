interface PlanKindRow {
  /** Other words that it may begin with, German and English. */
  words: readonly string[]
  /** How it is usually written. */
  example: string
  /** What the film lacks when such a line can't be read. */
  carries?: 'cut' | 'picture' | 'voice'
  /** What may follow at once, without a colon. */
  opens?: RegExp
}

/** These are lines only with a name: "Bild: hell und freundlich" is for people. */
export const NAMED_PICTURES = ['Bild', 'Image', 'Picture', 'Foto', 'Photo'] as const

const PLACED = /\s(?:at|from|for|bei|von|ab|für)\s+[~+\d]/iu
const RECORD = /^\{/

/** Everything that a plan can say; what each line does stands in `lower.ts`. */
export const PLAN_KINDS = {
  'clear track': {
    words: ['clear tracks', 'clear the track', 'Spur leeren', 'Spuren leeren'],
    example: 'clear track [Main Track]',
  },
  Format: {
    words: ['Bildformat', 'Seitenverhältnis', 'Aspect ratio', 'Aspect'],
    example: 'Format: 9:16',
    opens: /^\d{1,2}:\d/,
  },
  Clip: {
    words: ['Szene', 'Scene', 'Shot'],
    example: 'Clip [A]: Main Track from 41 for 6 s — target 1.mp4',
    carries: 'cut',
    opens: new RegExp(`${PLACED.source}|\\d:\\d\\d\\s?(?:-|—|→|to|bis)\\s?\\d`, 'iu'),
  },
  Insert: {
    words: ['Inserts', 'Einblendung', 'Außenclip', 'B-Roll', 'Overlay', ...NAMED_PICTURES],
    example: 'Insert [Seine]: Inserts at 4 for 3 s',
    carries: 'picture',
    opens: PLACED,
  },
  Sticker: {
    words: ['Stickers', 'Aufkleber'],
    example: 'Sticker [Ada]: Stickers at 12 for 2.5 s',
    opens: PLACED,
  },
  Sprecher: {
    words: ['Sprecherin', 'Speaker', 'Narrator', 'Narration', 'Voice', 'Voiceover', 'Voice-over'],
    example: 'Sprecher [Sprecher.wav]: Voice at 0',
    carries: 'voice',
    opens: PLACED,
  },
  'Auf Box begrenzen': {
    words: ['Auf die Box begrenzen', 'Limit to box', 'Fit to box', 'Box'],
    example: '- Auf Box begrenzen [A]: 0%,50%,100%,50%',
  },
  Übergang: {
    words: ['Uebergang', 'Transition', 'Blende'],
    example: 'Übergang [B]: crossfade 0.5 s',
  },
  'Clip-Typ': {
    words: ['Cliptyp', 'Clip Typ', 'Clip type', 'Clip-type'],
    example: 'Clip-Typ [A]: Musik',
  },
  Spur: {
    words: ['Track', 'Lautstärke', 'Volume'],
    example: 'Spur [Music]: -6 dB',
    opens: /[+-]?\d+(?:[.,]\d+)?\s?(?:db|%)/i,
  },
  'Auto-Ducking': {
    words: ['Auto Ducking', 'Ducking'],
    example: 'Auto-Ducking [Music] [Main Track]: 9 dB',
    opens: /^\d/,
  },
  Musik: {
    words: ['Music', 'Hintergrundmusik', 'Background music', 'Soundtrack'],
    example: 'Musik [Music 1]: Music at 0 for 30 s — "soft jazz", warm, 90 bpm, instrumental, 18 dB',
    opens: PLACED,
  },
  Sound: {
    words: ['Soundeffekt', 'Sound effect', 'SFX', 'Geräusch'],
    example: 'Sound [whoosh]: at 4, -8 dB',
    opens: PLACED,
  },
  Grafik: {
    words: ['Graphik', 'Graphic'],
    example: 'Grafik [Preis]: Inserts at 4 for 3 s — ein Preisschild, style: gelb',
    opens: PLACED,
  },
  Untertitel: {
    words: ['Subtitles', 'Captions'],
    example: 'Untertitel: {"words_per_line": 3}',
    opens: RECORD,
  },
  Ende: { words: ['Ending', 'End'], example: 'Ende: {"holdS": 1.5}', opens: RECORD },
  Thumbnail: { words: ['Vorschaubild'], example: 'Thumbnail: cover.png' },
  Ausgabe: { words: ['Output', 'Export'], example: 'Ausgabe: film.mp4' },
} as const satisfies Record<string, PlanKindRow>

export type PlanKind = keyof typeof PLAN_KINDS

export const planKind = (kind: PlanKind): PlanKindRow => PLAN_KINDS[kind]
