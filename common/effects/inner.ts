import type { EffectDefinition, SilentParameter } from './types'

const silent = (name: string, value: SilentParameter['default']): SilentParameter => ({
  name,
  displayName: name,
  type: 'hidden',
  default: value,
  keyframeable: false,
  description: '',
})

/** Effects that clips' own settings stand for; nobody adds them, so lists leave them out. */
export const INNER_EFFECTS: readonly EffectDefinition[] = [
  {
    id: 'importedLut',
    displayName: 'LUT',
    category: 'color-correction',
    description: 'Farben nach einer Tabelle aus einer Datei',
    thumbnail: '',
    tags: [],
    renderFn: 'applyImportedLut',
    gpuAccelerated: false,
    parameters: [silent('table', ''), silent('intensity', 1)],
  },
  {
    id: 'simpleColorGrade',
    displayName: 'Farbregler',
    category: 'color-correction',
    description: 'Die Farbregler und Kurven eines Clips',
    thumbnail: '',
    tags: [],
    renderFn: 'applySimpleColorGrade',
    gpuAccelerated: false,
    parameters: [silent('settings', '')],
  },
  {
    id: 'paintStrokes',
    displayName: 'Pinselstriche',
    category: 'stylize',
    description: 'Was auf das Bild eines Clips gemalt ist',
    thumbnail: '',
    tags: [],
    renderFn: 'applyPaintStrokes',
    gpuAccelerated: false,
    parameters: [silent('strokes', '[]')],
  },
  {
    id: 'puppetWarp',
    displayName: 'Marionette',
    category: 'distort',
    description: 'Das Bild eines Clips, von seinen Nadeln gebogen',
    thumbnail: '',
    tags: [],
    renderFn: 'applyPuppetWarp',
    gpuAccelerated: false,
    parameters: [silent('pins', '[]'), silent('density', '')],
  },
]
