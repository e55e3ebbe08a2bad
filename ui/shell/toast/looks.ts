/**
 * Gives each kind of toast its colours, icon and whether its message can be copied.
 */
export type ToastKind = 'error' | 'warning' | 'success' | 'info'

/** The tint lies over the surface colour; the icon is the lines of a 24 × 24 drawing. */
const coloured = (kind: string, rgb: string, icon: string, copies: boolean) => ({
  tint: `rgb(${rgb} / 0.12)`,
  edge: `rgb(${rgb} / 0.25)`,
  iconColor: `var(--color-${kind})`,
  icon,
  copies,
})

/**
 * `error` becomes the tint `rgb(220 38 38 / 0.12)` with an edge at 0.25. `info` is written out
 * because its tint and edge don't follow that pattern.
 */
export const TOAST_STYLES: Record<ToastKind, ReturnType<typeof coloured>> = {
  error: coloured('error', '220 38 38', 'M6 6l12 12M18 6L6 18', true),
  warning: coloured('warning', '234 179 8', 'M12 3.5L2.5 20h19zM12 10v4M12 17h.01', true),
  success: coloured('success', '34 197 94', 'M5 12.5l4.5 4.5L19 7.5', false),
  info: {
    tint: 'transparent',
    edge: 'rgb(42 42 42 / 0.8)',
    iconColor: 'var(--color-accent)',
    icon: 'M12 3a9 9 0 100 18 9 9 0 000-18zM12 11v5M12 8h.01',
    copies: false,
  },
}
