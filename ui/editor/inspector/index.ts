export { InspectorPanel } from './panel/InspectorPanel'
