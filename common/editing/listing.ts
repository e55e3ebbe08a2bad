import type { EditorState, MediaItem } from '@/common/project'
import { actionWith, type EditorAction } from './reducer/table'

/** Lists a file in a project; one that is read from the disk has its new files among its media already. */
export const listing = ({ media }: Pick<EditorState, 'media'>, item: MediaItem): EditorAction =>
  media.some(({ id }) => id === item.id)
    ? actionWith('UPDATE_MEDIA', { mediaId: item.id, updates: item })
    : actionWith('ADD_MEDIA', item)
