/*
 * Installs the page-side patches in frames of the window's own origin, then offers a few functions
 * to other scripts as one global object.
 */
import { loadable, noteChange, resolveLocalAddresses } from './addresses'
import { tellWhoComesBack } from './comeBack'
import { closeDialogFrame, showDialogFrame } from './dialogFrame'
import { facts } from './env'
import { learnPathsOfChosenFiles, pathOf, takeFiles } from './files'
import { keepBrowserQuiet } from './keys'
import { sendLinksOutside } from './links'
import { keepLeastSize } from './size'

// Foreign frames, such as embedded players, stay as they are.
if (location.origin === facts.origin) {
  resolveLocalAddresses()
  learnPathsOfChosenFiles()
  keepBrowserQuiet()
  sendLinksOutside()
  tellWhoComesBack()
  // Defined without writable and frozen, so scripts can replace neither the object nor the
  // functions in it.
  Object.defineProperty(globalThis, 'zerquillWindow', {
    value: Object.freeze({
      pathOf,
      takeFiles,
      noteChange,
      loadable,
      keepLeastSize,
      showDialogFrame,
      closeDialogFrame,
    }),
  })
}
