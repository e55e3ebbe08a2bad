export { GraphEditorPanel } from './panel/GraphEditorPanel'
