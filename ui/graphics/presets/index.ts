export { loadUserPresets, saveUserPresets, takesPreset } from './userPresets'
