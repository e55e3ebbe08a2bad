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
export function useRightPanelTabSync(rightPanelTab: string, onChange?: (tab: string) => void) {
  const shown = useGraphicView((view) => rightTabOf(view.dock))
  const reported = useRef<string | null>(null)
  const isFirst = useRef(true)
  const wanted = useRef(rightPanelTab)
  wanted.current = rightPanelTab

  useEffect(() => {
    const wasFirst = isFirst.current
    isFirst.current = false
    if (reported.current === rightPanelTab) {
      reported.current = null
      return
    }
    const panelId = RIGHT_TAB_PANELS[rightPanelTab]
    // The window starts with this one; the dock keeps what the user had.
    if (!panelId || (wasFirst && rightPanelTab === 'inspector')) return
    showGraphicPanel(panelId)
  }, [rightPanelTab])

  const lastShown = useRef(shown)
  useEffect(() => {
    if (lastShown.current === shown) return
    lastShown.current = shown
    if (shown === wanted.current || !onChange) return
    reported.current = shown
    onChange(shown)
  }, [shown, onChange])
}
