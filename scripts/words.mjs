/**
 * The glossary: one word means one thing, in every text that people read. `not` finds what it is called by mistake,
 * with {} for what a text takes in; `kept` are the beginnings of texts that people know as they are.
 */
export const WORDS = [
  {
    say: 'Spur',
    not: /\bTracks?(-[A-ZÄÖÜ]| [a-zäöüß]+en\b)|\b([Dd]e[rnm]|[Dd]ie|[Kk]?[Ee]in(e[nm])?|[Dd]iese[rnm]?|[Nn]eue[rn]?|[Jj]ede[rnm]|[Aa]lle[rn]?|auf) Tracks?\b/,
    kept: [
      'Track umbenennen',
      'Track löschen',
      'Track-Sichtbarkeit',
      'Track-Höhe',
      'Track-Effekt',
      'Tracks sortieren',
      'Spur [{}] — kein Track',
    ],
  },
  { say: 'Expression', not: /(?<!reguläre )\bAusdr[uü]ck(e|en|s)?\b/, kept: ['Ausdruck'] },
  { say: 'Blendenflecke', not: /\bBlendfleck/, kept: [] },
  {
    // "Der PC" is another one, which works for this one.
    say: 'dieser Computer',
    not: /\bdies(er|es|em|en) (Geräte?s?|Rechners?)\b/,
    kept: [
      'DUZ',
      'Braucht Ollama mit dem Schnittmodell',
      'Braucht ComfyUI mit den',
      'GPU dieses Geräts verwenden',
      'Der PC macht immer den ganzen Lauf',
      'Adresse von ComfyUI',
      'Im Projekt fehlen {} Datei(en)',
      'Nur die kostenlosen Open-Source-Stimmen',
    ],
  },
  {
    say: 'Datenträger',
    not: /Festplatte/,
    kept: [
      'Das Bild dieses Videos steht fast still',
      'Dieses Video hat keinen Ton',
      'Die kopierte Stimme für',
    ],
  },
  {
    say: 'Zerquill',
    not: /\b(die|das) (App|Programm|Anwendung) neu\b|\bder Anwendung\b|\bdieses Programms\b/,
    kept: [
      '3D-Skizzen fehlen in dieser App-Sitzung',
      'ComfyUI läuft, verliert aber',
      '{} liefert keine Clips',
    ],
  },
  { say: 'Eigenschaften', not: /\b(im|den|der|zum) Inspector\b/, kept: [] },
  {
    say: 'DUZ-Backend, Auto-Edit-Projekt, Cloud-Name, Upload-Preset',
    not: /DUZ Backend|Auto-Edit Projekt|Cloud Name|Upload Preset/,
    kept: ['DUZ Backend (Video-Editing-Model)', 'Cloudinary nicht konfiguriert', 'Cloudinary Cloud Name'],
  },
  {
    // Where the code compares the number first, it has thought of one.
    say: "counted(n, 'Clip', 'Clips')",
    not: /(?<!\b(von|rund|[Mm]indestens) )\{\} (Clips|Spuren|Keyframes|Medien|Dateien|Bilder|Projekte|Ebenen|Videos|Exporte)\b(?! pro|-)/,
    unlessCompared: true,
    kept: [
      '{} liefert keine Clips',
      'Inserts: {} Clips',
      'Analyse — {} Clips',
      '{} Bilder geladen',
      'Szene "{}": {} Bilder',
    ],
  },
]
