interface SidePanel {
  key: string
  menuLabel: string
  label: string
  title: string
  icon: string
  minWidth: number
  /** Not shown for graphic projects. */
  videoOnly?: boolean
}

const panel = (key: string, label: string, icon: string, minWidth: number): SidePanel => ({
  key,
  menuLabel: label,
  label,
  title: label,
  icon,
  minWidth,
})

/** The tabs of the window's right panel, in order. */
export const SIDE_PANELS: readonly SidePanel[] = [
  panel('inspector', 'Eigenschaften', 'sliders', 280),
  panel('ai', 'KI-Chat', 'sparkles', 420),
  { ...panel('mixer', 'Mixer', 'tune', 360), videoOnly: true },
  panel('projekt', 'Projekt', 'folder_open', 300),
  panel('history', 'Verlauf', 'rotate-ccw', 280),
]

export const getSidePanel = (key: string): SidePanel =>
  SIDE_PANELS.find((entry) => entry.key === key) ?? SIDE_PANELS[0]!
