export { GraphicEditorShell } from './shell/GraphicEditorShell'
