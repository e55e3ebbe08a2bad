import type { EditorFeature } from '@/ui/editor/features'
import { tellRefusal } from '@/ui/shell/toast'
import { followWithSecondScreen } from './sender'

/** The picture alone, on a projector or a second monitor. */
export const secondScreenFeature: EditorFeature = {
  id: 'second-screen',
  commands: [
    {
      id: 'view.secondScreen',
      keys: 'Ctrl+Alt+F',
      label: 'Vorschau auf zweitem Bildschirm',
      category: 'Ansicht',
      // With several displays each press moves the picture on.
      run: () => void tellRefusal(globalThis.desktopApi?.displayAPI.next()),
    },
  ],
  follow: followWithSecondScreen,
}
