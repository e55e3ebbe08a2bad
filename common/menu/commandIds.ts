/**
 * Joins an area and a name with a dot and spreads over unions, so one line with five names yields
 * five ids such as 'file.save'. The command union is built from such lines; an area may fill
 * several of them, which only keeps them short. The same name in two areas gives two commands:
 * 'playback.play' is not 'source.play'. All of this exists for the type checker alone, so a
 * misspelt id fails there and nothing is checked at run time.
 */
type In<Area extends string, Name extends string> = `${Area}.${Name}`

/**
 * A number in a template type becomes its text, so this yields 'playback.multicam1' to
 * 'playback.multicam9'. Zero and 10 are no commands, and code that builds such an id from a plain
 * number has to narrow it first.
 */
type Digit = 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9

/** The editor's commands, by the names under which keys, buttons and menus run them. */
export type CommandId =
  | In<'file', 'import' | 'save' | 'saveAs' | 'export' | 'exportFrame'>
  | In<'edit', 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'delete' | 'selectAll' | 'deselectAll'>
  | In<'playback', 'play' | 'backward' | 'stop' | 'forward' | 'start' | 'end' | `multicam${Digit}`>
  | In<'playback', 'prevFrame' | 'nextFrame' | 'prevFrame5' | 'nextFrame5' | 'prevEdit' | 'nextEdit'>
  | In<'playback', 'setInPoint' | 'setOutPoint' | 'goToIn' | 'goToOut' | 'clearInOut'>
  | In<'playback', 'playInToOut' | 'playAround'>
  | In<'source', 'play' | 'backward' | 'stop' | 'forward' | 'start' | 'end' | 'prevFrame' | 'nextFrame'>
  | In<'source', 'setIn' | 'setOut' | 'goToIn' | 'goToOut' | 'clearInOut' | 'close'>
  | In<'source', 'playInToOut' | 'playAround'>
  | In<'tool', 'select' | 'trackSelectForward' | 'trackSelectBackward' | 'razor' | 'pen' | 'text'>
  | In<'tool', 'rippleEdit' | 'rollingEdit' | 'rateStretch' | 'slip' | 'slide' | 'hand' | 'zoom'>
  | In<'timeline', 'split' | 'splitAll' | 'trimStart' | 'trimEnd' | 'trimMode' | 'extendEdit'>
  | In<'timeline', 'rippleDelete' | 'rippleTrimPrev' | 'rippleTrimNext' | 'lift' | 'extract'>
  | In<'timeline', 'insert' | 'overwrite' | 'matchFrame' | 'selectAtPlayhead' | 'toggleSnap'>
  | In<'timeline', 'addMarker' | 'addChapterMarker' | 'nextMarker' | 'prevMarker'>
  | In<'timeline', 'addKeyframe' | 'nextKeyframe' | 'prevKeyframe' | 'workAreaIn' | 'workAreaOut'>
  | In<'timeline', 'zoomIn' | 'zoomOut' | 'fitToWindow' | 'search' | 'findReplace' | 'removeFlashes'>
  | In<'clip', 'addTransition' | 'addCrossfade' | 'speed' | 'freezeFrame' | 'audioGain'>
  | In<'clip', 'nudgeLeft' | 'nudgeRight' | 'nudgeLeft5' | 'nudgeRight5'>
  | In<'clip', 'duplicate' | 'group' | 'ungroup' | 'merge' | 'link'>
  | In<'view', 'programZoomFit' | 'programZoom100' | 'programZoomIn' | 'programZoomOut'>
  | In<'view', 'resetLayout' | 'keyboardShortcuts' | 'secondScreen'>
  | In<'viewer', 'pickObject' | 'space' | 'follow' | 'pin' | 'sketch' | 'textPath' | 'puppet'>
  | In<'viewer', 'liquify' | 'paint' | 'fill' | 'roto' | 'writeOn'>
