import type { EditorFeature } from '@/ui/editor/features'

const LABEL = 'Blitzer an Schnitten entfernen'

const remove: typeof import('./removeFlashes').removeFlashes = async (project) =>
  (await import('./removeFlashes')).removeFlashes(project)

export const flashesFeature: EditorFeature = {
  id: 'flashes',
  commands: [
    {
      id: 'timeline.removeFlashes',
      category: 'Timeline',
      label: LABEL,
      run: (context) => void remove(context),
    },
  ],
  clipMenu: (editor, { type }) =>
    type === 'video' ? [{ label: LABEL, icon: 'flash_off', onSelect: () => void remove(editor) }] : [],
}
