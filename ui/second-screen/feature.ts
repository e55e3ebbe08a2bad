import type { EditorFeature } from '@/ui/editor/features'
import { globalToast } from '@/ui/shell/toast'
import { followWithSecondScreen } from './sender'

/** With several displays each press moves the picture on. */
async function toNextScreen() {
  const answer = await globalThis.desktopApi?.displayAPI.next()
  if (answer && !answer.success) globalToast.error(answer.error)
}

/** The picture alone, on a projector or a second monitor. */
export const secondScreenFeature: EditorFeature = {
  id: 'second-screen',
  commands: [
    {
      id: 'view.secondScreen',
      keys: 'Ctrl+Alt+F',
      label: 'Vorschau auf zweitem Bildschirm',
      category: 'Ansicht',
      run: () => void toNextScreen(),
    },
  ],
  follow: followWithSecondScreen,
}
