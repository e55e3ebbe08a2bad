/*
 * Registers the panels of the graphic editor with its dock. This happens as a side effect of
 * importing the module, which exports nothing. The rows are turned into panel objects by a small
 * helper and handed over in list order; most bring a component of this editor, while the chat and
 * the history borrow side panels of the film editor, found by key.
 */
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
  // Looked up when the panel renders, not when the list is built, so the definitions needn't exist
  // at import. An unknown key renders nothing. The key is the film editor's own and may differ
  // from the panel id here, as 'ai' does from 'aiChat'.
  const definition = panelsIn('side').find((entry) => entry.key === key)
  return definition && <LazyPanel definition={definition} />
}

const panel = (
  defaultRegion: GraphicPanel['defaultRegion'],
  id: string,
  title: string,
  icon: string,
  component: GraphicPanel['component'],
): GraphicPanel => ({ id, title, icon, component, defaultRegion })

/** In the order in which new panels join a region. */
const PANELS: readonly GraphicPanel[] = [
  panel('center', 'composition', 'Komposition', 'movie', CompositionViewport),
  panel('left', 'tools', 'Werkzeuge', 'construction', GraphicToolsPanel),
  panel('bottom', 'timeline', 'Timeline', 'view_timeline', GraphicTimelinePanel),
  panel('bottom', 'graph', 'Diagrammeditor', 'ssid_chart', GraphEditorPanel),
  panel('right', 'layerProps', 'Ebene', 'layers', LayerPropertiesPanel),
  panel('right', 'effectControls', 'Effekteinstellungen', 'tune', EffectControlsPanel),
  panel('left', 'project', 'Projekt', 'folder', ProjectPanel),
  panel('right', 'info', 'Info', 'info', InfoPanel),
  panel('right', 'align', 'Ausrichten', 'align_horizontal_center', AlignPanel),
  panel('left', 'effectsPresets', 'Effekte & Vorgaben', 'auto_awesome', EffectsPresetsPanel),
  panel('right', 'character', 'Zeichen', 'text_fields', CharacterPanel),
  panel('right', 'paragraph', 'Absatz', 'format_align_left', ParagraphPanel),
  panel('right', 'aiChat', 'KI-Chat', 'smart_toy', shared('ai')),
  panel('right', 'history', 'Verlauf', 'history', shared('history')),
]

// Must stay below the list and keep its order, since the position of a row decides when its panel
// is registered.
for (const one of PANELS) registerGraphicPanel(one)
