/*
 * Joins the shortcuts of the graphic commands and the built-in keys into one list of bindings,
 * commands first. Commands without a shortcut get no binding.
 */
import type { GraphicCommand } from '@/common/graphics'

type BuiltinKey = 'undo' | 'redo' | 'save'

/**
 * The kind tells whether id names a command or one of the built-in actions.
 */
type KeyBinding =
  { kind: 'command'; id: string; spec: string } | { kind: 'builtin'; id: BuiltinKey; spec: string }

/**
 * Redo stands here twice, so either spec leads to it.
 */
const BUILTIN_KEY_BINDINGS: readonly KeyBinding[] = [
  { kind: 'builtin', id: 'undo', spec: 'Mod+Z' },
  { kind: 'builtin', id: 'redo', spec: 'Mod+Shift+Z' },
  { kind: 'builtin', id: 'redo', spec: 'Mod+Y' },
  { kind: 'builtin', id: 'save', spec: 'Mod+S' },
]

/** Easy ease has further keys that belong to the selected keyframes. */
export const graphicKeymap = (commands: readonly GraphicCommand[]): KeyBinding[] => [
  ...commands.flatMap(({ id, shortcut }): KeyBinding[] =>
    shortcut && id !== 'keys.easyEase' ? [{ kind: 'command', id, spec: shortcut }] : [],
  ),
  ...BUILTIN_KEY_BINDINGS,
]
