/*
 * Describes effects that stand for a clip's imported table, colour grade, paint strokes, pins,
 * mesh and flicker setting. The parameters are `silent`: they carry a default but offer nothing to
 * adjust.
 */
import { silent } from './parameters'
import { effectsOf } from './shaded'
import type { EffectDefinition } from './types'

/**
 * This category is kept by `puppetWarp` and `liquifyMesh`; the other entries name their own.
 */
const { painted } = effectsOf('distort')

/**
 * `own` cannot carry tags, because the type leaves them out and the list is empty here. The
 * routine name still comes from the id, so `puppetWarp` gives `applyPuppetWarp`.
 */
const inner = (
  id: string,
  displayName: string,
  own: Omit<Parameters<typeof painted>[3], 'tags'>,
): EffectDefinition => painted(id, displayName, ['', ''], { tags: [], ...own })

/** Effects that clips' own settings stand for; nobody adds them, so lists leave them out. */
export const INNER_EFFECTS: readonly EffectDefinition[] = [
  inner('importedLut', 'LUT', {
    category: 'color-correction',
    description: 'Farben nach einer Tabelle aus einer Datei',
    parameters: [silent('table', ''), silent('intensity', 1)],
  }),
  inner('simpleColorGrade', 'Farbregler', {
    category: 'color-correction',
    description: 'Die Farbregler und Kurven eines Clips',
    parameters: [silent('settings', '')],
  }),
  inner('paintStrokes', 'Pinselstriche', {
    category: 'stylize',
    description: 'Was auf das Bild eines Clips gemalt ist',
    parameters: [silent('strokes', '[]')],
  }),
  inner('puppetWarp', 'Marionette', {
    description: 'Das Bild eines Clips, von seinen Nadeln gebogen',
    parameters: [silent('pins', '[]'), silent('density', '')],
  }),
  inner('liquifyMesh', 'Verflüssigt', {
    description: 'Das Bild eines Clips, mit dem Pinsel verschoben',
    parameters: [silent('mesh', '')],
  }),
  inner('deflicker', 'Flimmern beruhigen', {
    category: 'time',
    description: 'Gleicht die Helligkeit der Bilder eines Clips an',
    earlierFrames: 6,
    parameters: [silent('frameRange', 5), silent('mode', 'auto')],
  }),
]
