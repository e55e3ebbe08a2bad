import { silent } from './parameters'
import { effectsOf } from './shaded'
import type { EffectDefinition } from './types'

const { painted } = effectsOf('distort')

const inner = (own: Omit<Parameters<typeof painted>[0], 'tags'>): EffectDefinition => ({
  ...painted({ tags: [], ...own }),
  thumbnail: '',
})

/** Effects that clips' own settings stand for; nobody adds them, so lists leave them out. */
export const INNER_EFFECTS: readonly EffectDefinition[] = [
  inner({
    id: 'importedLut',
    displayName: 'LUT',
    category: 'color-correction',
    description: 'Farben nach einer Tabelle aus einer Datei',
    parameters: [silent('table', ''), silent('intensity', 1)],
  }),
  inner({
    id: 'simpleColorGrade',
    displayName: 'Farbregler',
    category: 'color-correction',
    description: 'Die Farbregler und Kurven eines Clips',
    parameters: [silent('settings', '')],
  }),
  inner({
    id: 'paintStrokes',
    displayName: 'Pinselstriche',
    category: 'stylize',
    description: 'Was auf das Bild eines Clips gemalt ist',
    parameters: [silent('strokes', '[]')],
  }),
  inner({
    id: 'puppetWarp',
    displayName: 'Marionette',
    description: 'Das Bild eines Clips, von seinen Nadeln gebogen',
    parameters: [silent('pins', '[]'), silent('density', '')],
  }),
  inner({
    id: 'liquifyMesh',
    displayName: 'Verflüssigt',
    description: 'Das Bild eines Clips, mit dem Pinsel verschoben',
    parameters: [silent('mesh', '')],
  }),
  inner({
    id: 'deflicker',
    displayName: 'Flimmern beruhigen',
    category: 'time',
    description: 'Gleicht die Helligkeit der Bilder eines Clips an',
    earlierFrames: 6,
    parameters: [silent('frameRange', 5), silent('mode', 'auto')],
  }),
]
