export { EditorLayout, type EditorLayoutProps } from './EditorLayout'
