import styleSheet from './paginator.css?inline'

/** The elements of the paginator's shadow tree that the rest of the folder works with. */
export interface ShadowParts {
  readonly top: HTMLElement
  readonly background: HTMLElement
  /** Scrolls, but is no stop for Tab, as browsers make of what scrolls; every chapter is its direct child. */
  readonly container: HTMLElement
  readonly pullRing: HTMLElement
  readonly pullProgress: SVGCircleElement
  readonly jumpVeil: HTMLElement
  readonly veilSpinner: HTMLElement
}

const STRUCTURE = `
<div id="top">
  <div id="background" part="filter"></div>
  <div id="container" tabindex="-1"></div>
  <div id="pull-ring" hidden>
    <svg width="34" height="34" viewBox="0 0 34 34" aria-hidden="true">
      <circle class="track" cx="17" cy="17" r="14"></circle>
      <circle class="progress" cx="17" cy="17" r="14" data-circ="87.96"></circle>
    </svg>
  </div>
  <div id="jump-veil"><div class="spinner" hidden></div></div>
</div>`

export function buildShadow(host: HTMLElement): ShadowParts {
  const root = host.attachShadow({ mode: 'open' })
  root.innerHTML = `<style>${styleSheet}</style>${STRUCTURE}`
  const find = <T extends Element>(selector: string) => root.querySelector<T>(selector)!
  return {
    top: find('#top'),
    background: find('#background'),
    container: find('#container'),
    pullRing: find('#pull-ring'),
    pullProgress: find('#pull-ring .progress'),
    jumpVeil: find('#jump-veil'),
    veilSpinner: find('#jump-veil .spinner'),
  }
}
