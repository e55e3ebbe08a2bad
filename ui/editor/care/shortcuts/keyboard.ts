/** A key, its width in those of a letter's. */
const k = (key: string, label = key.toUpperCase(), width = 1, modifier?: string) => {
  return { key, label, width, modifier }
}
const row = (letters: string) => letters.split(' ').map((letter) => k(letter))

export const KEYBOARD_LAYOUT = [
  [k('Escape', 'Esc', 1.2), ...row('1 2 3 4 5 6 7 8 9 0 - ='), k('Backspace', '←', 1.5)],
  [k('Tab', 'Tab', 1.5), ...row('q w e r t y u i o p [ ] \\')],
  [k('CapsLock', 'Caps', 1.7), ...row("a s d f g h j k l ; '"), k('Enter', 'Enter', 1.8)],
  [k('Shift', 'Shift', 2.2, 'shift'), ...row('z x c v b n m , . /'), k('ShiftRight', 'Shift', 2.3, 'shift')],
  [
    k('Control', 'Ctrl', 1.5, 'ctrl'),
    k('Alt', 'Alt', 1.2, 'alt'),
    k(' ', 'Space', 6),
    k('AltRight', 'Alt', 1.2, 'alt'),
    k('ControlRight', 'Ctrl', 1.5, 'ctrl'),
    ...[k('ArrowLeft', '←'), k('ArrowUp', '↑'), k('ArrowDown', '↓'), k('ArrowRight', '→')],
  ],
]

export const CATEGORY_LOOKS: Readonly<Record<string, { icon: string; color: string }>> = {
  file: { icon: 'folder', color: '#4a90d9' },
  edit: { icon: 'edit', color: '#e5a848' },
  timeline: { icon: 'timeline', color: '#48c78e' },
  playback: { icon: 'play', color: '#e05c5c' },
  view: { icon: 'preview', color: '#9b59b6' },
  tool: { icon: 'construction', color: '#3498db' },
  clip: { icon: 'video', color: '#e67e22' },
}
