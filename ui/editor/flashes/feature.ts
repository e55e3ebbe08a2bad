/*
 * Offers the removal of flashes as a timeline command and in the menu of video clips; the code
 * that does the work is imported only on request.
 */
import type { EditorFeature } from '@/ui/editor/features'

const LABEL = 'Blitzer an Schnitten entfernen'

const remove = () => void import('./removeFlashes').then(({ removeFlashes }) => removeFlashes())

export const flashesFeature: EditorFeature = {
  id: 'flashes',
  commands: [
    {
      id: 'timeline.removeFlashes',
      category: 'Timeline',
      label: LABEL,
      run: remove,
    },
  ],
  clipMenu: (_editor, { type }) =>
    type === 'video' ? [{ label: LABEL, icon: 'flash_off', onSelect: remove }] : [],
}
