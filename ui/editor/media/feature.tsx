/*
 * Declares the library tabs of the media panel and the two features that hook into the editor
 * through `follow`. Each tab pairs its labels with a loader, and the panel's module is imported
 * only when that loader runs.
 */
import { type EditorFeature, lazyPart, type MediaPanelTab } from '@/ui/editor/features'
import { followFirstFilm } from './cards/firstFormat'
import { followUndone } from './import/undone'

export { mediaSources } from './sources'

/**
 * The labels come as a tuple in the order id, label, icon, group. A tab without a group passes
 * undefined.
 */
const tab = (
  [id, label, icon, group]: [id: string, label: string, icon: string, group?: MediaPanelTab['group']],
  load: () => Promise<MediaPanelTab['Content']>,
): MediaPanelTab => ({ id, label, icon, group, Content: lazyPart(load) })

/**
 * The video and image tabs share one panel and differ only in the source bound to it. Both modules
 * are fetched side by side, and the returned component closes over the chosen source, so it needs
 * no props.
 */
const visual = async (source: 'VIDEO_SOURCE' | 'IMAGE_SOURCE') => {
  const [{ VisualPanel }, sources] = await Promise.all([
    import('./stock/VisualPanel'),
    import('./stock/sources'),
  ])
  return () => <VisualPanel source={sources[source]} />
}

/** Collections of ready material beside the project's own media. */
export const libraryFeature: EditorFeature = {
  id: 'library',
  follow: followFirstFilm,
  mediaTabs: [
    tab(
      ['stock-audio', 'Sounds', 'graphic_eq'],
      async () => (await import('./stock/StockAudioPanel')).StockAudioPanel,
    ),
    tab(['musik', 'Musik', 'music'], async () => (await import('./music/MusicTab')).MusicTab),
    tab(['stock-videos', 'Stock-Videos', 'video', 'library'], () => visual('VIDEO_SOURCE')),
    tab(['stock-images', 'Stock-Bilder', 'image', 'library'], () => visual('IMAGE_SOURCE')),
    tab(
      ['sticker-library', 'Sticker', 'sticker'],
      async () => (await import('./stickers/StickerLibrary')).StickerLibrary,
    ),
    tab(
      ['gifs', 'GIFs', 'gif_box', 'library'],
      async () => (await import('./stickers/GiphyPicker')).GiphyPicker,
    ),
    tab(
      ['emoji', 'Emoji', 'mood', 'library'],
      async () => (await import('./stickers/EmojiPicker')).EmojiPicker,
    ),
    tab(
      ['vorlagen-schriften', 'Schriften', 'text', 'library'],
      async () => (await import('./fonts/FontsPanel')).FontsPanel,
    ),
  ],
}

/**
 * This feature adds no tabs; it only follows the editor.
 */
export const importsFeature: EditorFeature = { id: 'imports', follow: followUndone }
