export { duzIdOf, isPlaceholderId, placeholderText } from './placeholders'
export {
  importAllDuzProjects,
  importDuzProject,
  refreshBackendProjects,
  removePlaceholders,
} from './store'
export { useAiProjectImport } from './useAiProjectImport'
