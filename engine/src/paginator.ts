/*
 * Registers the paginator element once, since defining a name twice throws.
 */
import { Paginator } from './paginator/element'

export { Paginator }

if (!customElements.get('tessary-paginator')) customElements.define('tessary-paginator', Paginator)
