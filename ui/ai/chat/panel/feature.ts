import { takeOpenChatTabRequest } from '@/making/chat/handoff'
import { type EditorFeature, panel } from '@/ui/editor/features'

export const chatFeature: EditorFeature = {
  id: 'chat',
  panels: [
    panel({
      key: 'ai',
      slot: 'side',
      label: 'KI-Chat',
      icon: 'sparkles',
      minWidth: 420,
      place: 2,
      load: async () => (await import('./ChatSidePanel')).ChatSidePanel,
    }),
  ],
  /** Who opens a project because of a request wants to see what becomes of it. */
  follow({ view, setRightPanelTab }) {
    const { currentProjectPath: projectPath } = view.get()
    if (takeOpenChatTabRequest(sessionStorage, { projectPath })) setRightPanelTab('ai')
    return () => {}
  },
}
