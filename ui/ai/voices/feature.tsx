import { type EditorFeature, lazyPart, type MediaPanelTabProps } from '@/ui/editor/features'

const Content = lazyPart<MediaPanelTabProps>(async () => (await import('./panel/VoicesTab')).VoicesTab)

/** Free voices that speak a text into the project. */
export const voicesFeature: EditorFeature = {
  id: 'voices',
  mediaTabs: [{ id: 'stimmen', label: 'Stimmen', icon: 'mic', Content, group: 'ai' }],
}
