import { panelsIn } from '@/ui/editor/features'
import { LazyPanel } from '@/ui/editor/frame'
import { AlignPanel } from './align'
import { EffectsPresetsPanel } from './browser'
import { CompositionViewport } from './canvas/CompositionViewport'
import { GraphEditorPanel } from './curves'
import { type GraphicPanel, registerGraphicPanel } from './dock'
import { InfoPanel, ProjectPanel } from './documents'
import { EffectControlsPanel, LayerPropertiesPanel } from './inspector'
import { GraphicTimelinePanel } from './timeline'
import { GraphicToolsPanel } from './tools'
import { CharacterPanel, ParagraphPanel } from './type'

/** A side panel of the film editor. */
const shared = (key: string) => () => {
  const definition = panelsIn('side').find((entry) => entry.key === key)
  return definition && <LazyPanel definition={definition} />
}

/** In the order in which new panels join a region. */
const PANELS: readonly GraphicPanel[] = [
  {
    id: 'composition',
    title: 'Komposition',
    icon: 'movie',
    component: CompositionViewport,
    defaultRegion: 'center',
  },
  {
    id: 'tools',
    title: 'Werkzeuge',
    icon: 'construction',
    component: GraphicToolsPanel,
    defaultRegion: 'left',
  },
  {
    id: 'timeline',
    title: 'Timeline',
    icon: 'view_timeline',
    component: GraphicTimelinePanel,
    defaultRegion: 'bottom',
  },
  {
    id: 'graph',
    title: 'Diagrammeditor',
    icon: 'ssid_chart',
    component: GraphEditorPanel,
    defaultRegion: 'bottom',
  },
  {
    id: 'layerProps',
    title: 'Ebene',
    icon: 'layers',
    component: LayerPropertiesPanel,
    defaultRegion: 'right',
  },
  {
    id: 'effectControls',
    title: 'Effekteinstellungen',
    icon: 'tune',
    component: EffectControlsPanel,
    defaultRegion: 'right',
  },
  { id: 'project', title: 'Projekt', icon: 'folder', component: ProjectPanel, defaultRegion: 'left' },
  { id: 'info', title: 'Info', icon: 'info', component: InfoPanel, defaultRegion: 'right' },
  {
    id: 'align',
    title: 'Ausrichten',
    icon: 'align_horizontal_center',
    component: AlignPanel,
    defaultRegion: 'right',
  },
  {
    id: 'effectsPresets',
    title: 'Effekte & Vorgaben',
    icon: 'auto_awesome',
    component: EffectsPresetsPanel,
    defaultRegion: 'left',
  },
  {
    id: 'character',
    title: 'Zeichen',
    icon: 'text_fields',
    component: CharacterPanel,
    defaultRegion: 'right',
  },
  {
    id: 'paragraph',
    title: 'Absatz',
    icon: 'format_align_left',
    component: ParagraphPanel,
    defaultRegion: 'right',
  },
  { id: 'aiChat', title: 'KI-Chat', icon: 'smart_toy', component: shared('ai'), defaultRegion: 'right' },
  { id: 'history', title: 'Verlauf', icon: 'history', component: shared('history'), defaultRegion: 'right' },
]

for (const panel of PANELS) registerGraphicPanel(panel)
