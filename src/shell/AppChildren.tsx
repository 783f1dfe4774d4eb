import { TabRootBack } from './navigation/TabRootBack'
import { RouteView } from './view/RouteView'

/** What lives inside the router, in the order in which it starts. */
export function AppChildren() {
  return (
    <>
      <TabRootBack />
      <RouteView />
    </>
  )
}
