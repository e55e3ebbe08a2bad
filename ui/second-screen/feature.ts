import type { EditorFeature } from '@/ui/editor/features'
import { globalToast } from '@/ui/shell/toast'
import { followWithSecondScreen } from './sender'

async function toggle() {
  const api = globalThis.desktopApi?.displayAPI
  if (!api) return
  if (await api.isActive()) {
    await api.close()
    return
  }
  const answer = await api.open()
  if (!answer.success) globalToast.error(answer.error)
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
      run: () => void toggle(),
    },
  ],
  follow: followWithSecondScreen,
}
