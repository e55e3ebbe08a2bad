/*
 * Turns a caption file into timeline actions: decode, parse, place, apply. Both errors are thrown
 * before anything is applied, so a file without captions or with known ones leaves the project as
 * it was.
 */
import { captionFileContent, readCaptions } from '@/common/captions'
import { CLIP_FILES } from '@/common/media'
import type { EditorFeature } from '@/ui/editor/features'
import { globalToast } from '@/ui/shell/toast'
import { languageOfFile } from './language'
import { captionClipActions } from './place'

/** What is left of letters in a code that nobody named. */
const UNREADABLE = /[\uFFFD\u0080-\u009F]/

/** Takes captions in from files. */
export const captionsFeature: EditorFeature = {
  id: 'captions',
  importFile: {
    extensions: CLIP_FILES.captions,
    async run({ name, content }, { apply, getState }) {
      // The text isn't decoded yet, so only the name can hint at the language here; below, the
      // file's own statement counts too.
      const text = captionFileContent(await content.arrayBuffer(), languageOfFile(name, ''))
      const captions = readCaptions(text)
      if (captions.length === 0) throw new Error('Die Datei enthält keine Untertitel.')
      const actions = captionClipActions(getState(), captions, languageOfFile(name, text))
      if (actions.length === 0) throw new Error('Diese Untertitel liegen schon auf der Timeline.')
      apply(actions, { label: 'Untertitel importiert' })
      // A track is updated only to hide older captions that this file replaces, so this action's
      // presence tells of a correction.
      const isCorrected = actions.some(({ type }) => type === 'UPDATE_TRACK')
      globalToast.success(
        `${captions.length} Untertitel eingefügt${isCorrected ? ', die früheren sind ausgeblendet' : ''}`,
      )
      if (captions.some((caption) => UNREADABLE.test(caption.text)))
        globalToast.warning(
          `In ${name} sind Buchstaben nicht lesbar und fehlen. Speichere die Datei als UTF-8 und füge sie noch einmal ein.`,
        )
    },
  },
}
