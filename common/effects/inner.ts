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
]
