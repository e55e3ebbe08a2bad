export { loadUserPresets, saveUserPresets } from './userPresets'
