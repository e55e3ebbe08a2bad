export { InspectorPanel } from './panel/inspector-panel'
