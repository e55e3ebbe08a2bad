/*
 * Describes effects that put marks on a picture: fills, outlines, strokes, the time and displays
 * of the sound. They draw on different sources, such as the visible shape of the clip, two points,
 * a mask, the clock or the audio, but all are built the same way from a list of parameters.
 * Choices that recur are kept as small objects and spread into the select options. Silent
 * parameters carry data such as a hand-drawn path alongside the ones with labels.
 */
import { CORNERS, color, point, select, silent, slider, still, toggle } from '../parameters'
import { effectsOf, percent, pixels } from '../shaded'

/**
 * Although the marks differ widely, they share one builder and the group 'generate'.
 */
const { painted } = effectsOf('generate')

/**
 * Kept apart from the next constant, and not merged with it, because the two stroke effects need
 * the shared choices at different places: write-on lists over, behind, reveal, and stroke-reveal
 * lists over, reveal, transparent. The key must stay 'over', since both use it as their default.
 */
const OVER = { over: 'Über dem Bild' }
/**
 * Shares one key and one label between both stroke effects, so a stored 'reveal' reads the same in
 * either of them.
 */
const REVEAL = { reveal: 'Bild im Strich zeigen' }

/**
 * The stroke of write-on spans 760 px from x = 100 to x = 860, so a completion of 25 ends it at x
 * = 290. In stroke-reveal, start and end cut a piece out of the outline: 25 and 75 show its middle
 * half. Masks count from 0, so 20 means the twenty-first. The timecode size refers to 1080 lines,
 * which makes 40 come out as 80 in a picture of 2160 lines, and a frameRate of 0 stands for the
 * project's own rate. Its default 'bottom-left' has to be a key of CORNERS.
 */
export const markEffects = [
  painted('fill', 'Farbfüllung', ['#ef4444', '#b91c1c'], {
    description: 'Füllt alles, was nicht durchsichtig ist, mit einer Farbe',
    tags: ['fill', 'füllen', 'farbe', 'fläche', 'einfärben', 'silhouette'],
    renderFn: 'applyFillEffect',
    parameters: [
      color('color', 'Farbe', '#ff0000', 'Farbe der Füllung'),
      percent('opacity', 'Deckkraft', 50, 'Wie dicht die Farbe ist'),
    ],
  }),
  painted('stroke', 'Kontur', ['#ffffff', '#1e293b'], {
    description: 'Umrandet das Bild oder das, was von ihm freigestellt ist',
    tags: ['stroke', 'kontur', 'rahmen', 'rand', 'umriss', 'linie', 'sticker'],
    renderFn: 'applyStrokeEffect',
    isAround: true,
    parameters: [
      color('color', 'Farbe', '#ffffff', 'Farbe der Kontur'),
      pixels('width', 'Breite', 8, [0, 100], 'Breite der Kontur'),
      select('position', 'Lage', 'inside', 'Auf welcher Seite der Kante die Kontur liegt', {
        inside: 'Innen',
        center: 'Mittig',
        outside: 'Außen',
      }),
    ],
  }),
  painted('write-on', 'Strich zeichnen', ['#f8fafc', '#0ea5e9'], {
    description: 'Zieht einen Strich von einem Punkt zu einem anderen',
    tags: ['write', 'strich', 'zeichnen', 'schreiben', 'linie', 'pinsel', 'animiert'],
    renderFn: 'applyStrokeWriteOn',
    parameters: [
      percent('completion', 'Fortschritt', 100, 'Wie viel vom Strich gezogen ist; mit Keyframes wächst er'),
      point('startPoint', 'Anfang', { x: 100, y: 400 }, 'Wo der Strich beginnt', 'px'),
      point('endPoint', 'Ende', { x: 860, y: 400 }, 'Wo der Strich endet', 'px'),
      color('color', 'Farbe', '#ffffff', 'Farbe des Strichs'),
      pixels('strokeWidth', 'Breite', 8, [1, 200], 'Breite des Strichs'),
      percent('opacity', 'Deckkraft', 100, 'Wie dicht der Strich ist'),
      percent('hardness', 'Härte', 100, 'Kleinere Werte geben dem Strich einen Schein'),
      select('paintStyle', 'Malart', 'over', 'Wo der Strich liegt', {
        ...OVER,
        behind: 'Hinter dem Bild',
        ...REVEAL,
      }),
      // Drawn by hand: its way, on a picture of which size, or from the middle of the clip, wherever that goes.
      silent('pathPoints', []),
      silent('pathSize', []),
      silent('pathOnClip', false),
    ],
  }),
  painted('stroke-reveal', 'Maskenpfad nachzeichnen', ['#fde047', '#0f172a'], {
    description: 'Zieht einen Strich an einer Maske des Clips entlang',
    tags: ['stroke', 'reveal', 'maske', 'pfad', 'strich', 'nachzeichnen', 'umriss'],
    parameters: [
      still(
        slider(
          'maskIndex',
          'Maske',
          0,
          [0, 20, 1],
          'Nummer der Maske; 0 ist die erste. Ohne „Schneidet den Clip aus“ an der Maske bleibt alles um sie zu sehen',
        ),
      ),
      percent('start', 'Anfang', 0, 'Ab wo der Umriss zu sehen ist'),
      percent('end', 'Ende', 100, 'Bis wohin der Umriss zu sehen ist'),
      color('color', 'Farbe', '#ffffff', 'Farbe des Strichs'),
      pixels('strokeWidth', 'Breite', 6, [1, 200], 'Breite des Strichs'),
      pixels('spacing', 'Lücken', 0, [0, 200], 'Abstand der Punkte; 0 gibt einen ganzen Strich'),
      percent('opacity', 'Deckkraft', 100, 'Wie dicht der Strich ist'),
      select('paintStyle', 'Malart', 'over', 'Was außer dem Strich zu sehen ist', {
        ...OVER,
        ...REVEAL,
        transparent: 'Nur der Strich',
      }),
    ],
  }),
  painted('timecode', 'Timecode', ['#111827', '#e5e7eb'], {
    description: 'Schreibt die Zeit ins Bild',
    tags: ['timecode', 'zeit', 'uhr', 'einblenden', 'einbrennen', 'smpte', 'bildnummer'],
    renderFn: 'applyTimecodeBurnIn',
    parameters: [
      select('format', 'Format', 'SMPTE', 'Wie die Zeit geschrieben ist', {
        SMPTE: 'Timecode',
        frames: 'Bildnummer',
        seconds: 'Sekunden',
      }),
      toggle('showSourceTC', 'Zeit der Quelle', false, 'Zeit in der Datei statt in der Timeline'),
      slider('fontSize', 'Schriftgröße', 40, [8, 200, 1], 'Größe in einem Bild mit 1080 Zeilen'),
      select('position', 'Lage', 'bottom-left', 'Wo die Zeit steht', {
        ...CORNERS,
        center: 'Mitte',
      }),
      color('color', 'Farbe', '#ffffff', 'Farbe der Schrift'),
      percent('bgOpacity', 'Hintergrund', 60, 'Wie dunkel die Fläche hinter der Schrift ist'),
      slider('bgPadding', 'Innenabstand', 8, [0, 50, 1], 'Rand der Fläche um die Schrift'),
      still(slider('frameRate', 'Bildrate', 0, [0, 120, 1], 'Bilder pro Sekunde; 0 nimmt die des Projekts')),
    ],
  }),
  painted('audioWaveform', 'Klangwelle', ['#22d3ee', '#1e1b4b'], {
    description: 'Eine Linie, die zum Ton schwingt',
    tags: ['audio', 'waveform', 'klang', 'welle', 'ton', 'musik', 'visualizer'],
    parameters: [
      percent('height', 'Höhe', 40, 'Wie weit die Linie schwingt'),
      percent('centerY', 'Lage', 50, 'Höhe, in der die Linie liegt'),
      pixels('strokeWidth', 'Breite', 4, [1, 40], 'Breite der Linie'),
      color('color', 'Farbe', '#ffffff', 'Farbe der Linie'),
      percent('opacity', 'Deckkraft', 100, 'Wie dicht die Linie ist'),
    ],
  }),
  painted('audioSpectrum', 'Klangspektrum', ['#a3e635', '#14532d'], {
    description: 'Balken, die zum Ton tanzen, von tiefen zu hohen Tönen',
    tags: ['audio', 'spectrum', 'spektrum', 'equalizer', 'balken', 'ton', 'musik', 'visualizer'],
    parameters: [
      still(slider('bars', 'Balken', 48, [4, 128, 1], 'Anzahl der Balken')),
      percent('height', 'Höhe', 40, 'Länge der Balken bei lauten Tönen'),
      select('position', 'Lage', 'bottom', 'Wo die Balken stehen', {
        bottom: 'Unten',
        center: 'Mitte',
        top: 'Oben',
      }),
      color('color', 'Farbe', '#ffffff', 'Farbe der Balken'),
      percent('opacity', 'Deckkraft', 90, 'Wie dicht die Balken sind'),
    ],
  }),
]
