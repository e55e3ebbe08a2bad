export { leftOutOf } from './leftOut'
export { recipeToEditorState } from './read'
export { type EditedProject, serializeRecipe } from './write'
