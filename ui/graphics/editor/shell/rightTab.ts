import { useEffect, useRef } from 'react'
import { type GraphicDockState, isPanelShown, showGraphicPanel, useGraphicView } from '../view'

/** Which panel stands for a side tab of the window. */
const RIGHT_TAB_PANELS: Readonly<Record<string, string>> = {
  ai: 'aiChat',
  chat: 'aiChat',
  aiChat: 'aiChat',
  history: 'history',
  inspector: 'layerProps',
}

function rightTabOf(dock: GraphicDockState): string {
  if (isPanelShown(dock, 'aiChat')) return 'ai'
  return isPanelShown(dock, 'history') ? 'history' : 'inspector'
}

/** Others may ask for a side panel as they do in the film editor, and learn which one shows. */
export function useRightPanelTabSync(rightPanelTab: string, onChange: (tab: string) => void) {
  const shown = useGraphicView((view) => rightTabOf(view.dock))
  // What both sides know. The window starts with this one; the dock keeps what the user had.
  const known = useRef('inspector')

  useEffect(() => {
    if (known.current === rightPanelTab) return
    known.current = rightPanelTab
    const panelId = RIGHT_TAB_PANELS[rightPanelTab]
    if (panelId) showGraphicPanel(panelId)
  }, [rightPanelTab])

  const lastShown = useRef(shown)
  useEffect(() => {
    if (lastShown.current === shown) return
    lastShown.current = shown
    if (known.current === shown) return
    known.current = shown
    onChange(shown)
  }, [shown, onChange])
}
