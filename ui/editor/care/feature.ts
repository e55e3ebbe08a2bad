/*
 * Registers project care with the editor: a side panel, dialogs, menu entries for clips and media,
 * and the followers that run while an editor is open. Panel and dialogs are imported when they are
 * asked for, whereas the followers are loaded with the feature. Menu entries reach a dialog
 * through shared state: the selection for clip dialogs, `linkedAgain` for relinking and
 * `chosenMedia` for placing items in the sequence. That state has to be set before the dialog is
 * opened.
 */
import { clipIs, selectedClipIdsOf } from '@/common/project'
import { endingAll } from '@/common/store'
import { type EditorFeature, panel } from '@/ui/editor/features'
import { levelAnew } from '@/ui/editor/inspector'
import { followRecordings, pathOf } from '@/ui/editor/media'
import { menuItem } from '@/ui/shell/kit'
import { followProxies } from './media/autoProxies'
import { followFiles } from './media/files'
import { followLinks, linkedAgain, relink } from './media/relink'
import { chosenMedia } from './options/chosenMedia'
import { keepUnsavedWork, workWasSaved } from './unsaved/journal'

/** Keeps a project in order: its files, light copies, markers, notes, keys and unsaved work. */
export const careFeature: EditorFeature = {
  id: 'care',
  panels: [
    panel({
      key: 'projekt',
      slot: 'side',
      label: 'Projekt',
      icon: 'folder_open',
      minWidth: 300,
      place: 4,
      load: async () => (await import('./project/ProjectPanel')).ProjectPanel,
    }),
  ],
  dialogs: {
    ProjectManager: async () => (await import('./media/ProjectManagerDialog')).ProjectManagerDialog,
    RelinkMedia: async () => (await import('./media/RelinkMediaDialog')).RelinkMediaDialog,
    IngestSettings: async () => (await import('./media/IngestSettingsDialog')).IngestSettingsDialog,
    KeyboardShortcuts: async () => (await import('./shortcuts/ShortcutEditorDialog')).ShortcutEditorDialog,
    AudioGain: async () => (await import('./options/AudioGainDialog')).AudioGainDialog,
    FindReplace: async () => (await import('./options/FindReplaceDialog')).FindReplaceDialog,
    PasteAttributes: async () => (await import('./options/PasteAttributesDialog')).PasteAttributesDialog,
    AutomateToSequence: async () =>
      (await import('./options/AutomateToSequenceDialog')).AutomateToSequenceDialog,
    CrashRecovery: async () => (await import('./unsaved/CrashRecoveryDialog')).CrashRecoveryDialog,
  },
  clipMenu(editor, clip) {
    /** The menu's clip is meant, with the other chosen ones where it is among these. */
    const forClip = (open: (isOpen: boolean) => void) => () => {
      // With clips a and b selected, a menu opened on b keeps both; opened on c, it selects c
      // first, so that the dialog does not work on clips the user did not point at.
      if (!selectedClipIdsOf(editor.getState()).includes(clip.id))
        editor.dispatch({ type: 'SELECT_CLIP', payload: clip.id })
      open(true)
    }
    // Entries may be undefined or false: pasting attributes needs something on the clipboard, and
    // gain needs a clip that is heard.
    return [
      editor.getState().clipboard?.[0] &&
        menuItem('Attribute einfügen…', 'content_paste', forClip(editor.setShowPasteAttributes)),
      clipIs(clip, 'heard') && menuItem('Audio Gain…', 'audio', forClip(editor.setShowAudioGain)),
    ]
  },
  // A replaced medium has another file at its old path, so taking it over means relinking to that
  // very path.
  mediaMenu: (editor, item) => [
    item.status === 'replaced' &&
      menuItem('Neue Datei übernehmen', 'refresh', () => void relink(editor, item, pathOf(item))),
    Boolean(pathOf(item)) &&
      menuItem('Medien neu verknüpfen', 'link', () => {
        // Names the medium for the dialog, which otherwise lists just the lost ones and would
        // leave out one whose file is in place.
        linkedAgain.set(item.id)
        editor.setShowRelinkMedia(true)
      }),
  ],
  measureAnew: levelAnew,
  follow(editor) {
    // Puts the opener on the editor itself, so other code can start this dialog with its items and
    // a callback without importing the feature.
    editor.openAutomateToSequence = (items, onPlaced) => {
      chosenMedia.set({ items, onPlaced })
      editor.setShowAutomateToSequence(true)
    }
    followRecordings(editor)
    // The returned function ends these four together; a follower added here without being passed
    // to endingAll would outlive the editor.
    return endingAll(followFiles(editor), followLinks(editor), followProxies(editor), keepUnsavedWork(editor))
  },
  saved: workWasSaved,
}
