import type { Annotation } from '../../view'

/** What is drawn in each section, by section index; a section that is shown again gets it again. */
export const annotations = new Map<number, Annotation[]>()
export const annotationsByValue = new Map<string, Annotation>()

export function storeAnnotation(index: number, annotation: Annotation): void {
  annotations.set(index, [...(annotations.get(index) ?? []), annotation])
  annotationsByValue.set(annotation.value, annotation)
}

export function forgetAnnotation(index: number, annotation: Annotation): void {
  const others = annotations.get(index)?.filter((other) => other !== annotation)
  if (others) annotations.set(index, others)
  annotationsByValue.delete(annotation.value)
}
