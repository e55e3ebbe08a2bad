import { LazyPanel, panelsIn } from '@/ui/editor/frame'
import { CompositionViewport } from './canvas/CompositionViewport'
import { type GraphicPanel, registerGraphicPanel } from './dock'
import { GraphicTimelinePanel } from './timeline'
import { GraphicToolsPanel } from './tools'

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
  { id: 'aiChat', title: 'KI-Chat', icon: 'smart_toy', component: shared('ai'), defaultRegion: 'right' },
  { id: 'history', title: 'Verlauf', icon: 'history', component: shared('history'), defaultRegion: 'right' },
]

for (const panel of PANELS) registerGraphicPanel(panel)
