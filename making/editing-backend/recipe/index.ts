export { leftOutOf } from './leftOut'
export type { RecipePreservedFields } from './preserved'
export { recipeToEditorState } from './read'
export { type EditedProject, serializeRecipe } from './write'
