/*
 * Mirrors the display settings as two attributes on the root element, at once and again whenever
 * the settings report a change.
 */
import { editorSettings } from '@/ui/settings'

/** Tells the style sheet how the user wants the page. */
export function followAppearance(): void {
  const apply = () => {
    const { appearance, accessibility } = editorSettings.settings
    const root = document.documentElement
    // Either setting alone is enough to still the page.
    root.toggleAttribute('data-still', accessibility.reduceMotion || !appearance.animationsEnabled)
    root.toggleAttribute('data-contrast', accessibility.highContrast)
  }
  apply()
  for (const event of ['change', 'reset', 'import'] as const) editorSettings.on(event, apply)
}
