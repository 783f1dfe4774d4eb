import type { Annotation } from '../../view'

/** What is drawn in each section, by section index; a section that is shown again gets it again. */
export const annotations = new Map<number, Annotation[]>()
export const annotationsByValue = new Map<string, Annotation>()

/** Takes the place of an earlier one with the same value. */
export function storeAnnotation(index: number, annotation: Annotation): void {
  forgetAnnotation(index, annotation)
  annotations.set(index, [...(annotations.get(index) ?? []), annotation])
  annotationsByValue.set(annotation.value, annotation)
}

export function forgetAnnotation(index: number, { value }: Annotation): void {
  const others = annotations.get(index)?.filter((other) => other.value !== value)
  if (others) annotations.set(index, others)
  annotationsByValue.delete(value)
}
