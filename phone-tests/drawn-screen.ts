/** A native view, as the app last asked for it. */
export interface View {
  tag: number;
  name: string;
  props: Record<string, unknown>;
  children: readonly View[];
  /** Tells the app which component an event is for. */
  instance: unknown;
}

export type DrawnScreen = ReturnType<typeof createDrawnScreen>;
type EventHandler = (instance: unknown, event: string, facts: object) => void;
type Measured = (...sizes: number[]) => void;

export const WINDOW = { width: 360, height: 740 };
export const INSETS = { top: 24, right: 0, bottom: 48, left: 0 };
/** Nothing is laid out: every view is as wide as the screen, and has the height of a button. */
const PLACE = [0, 0, WINDOW.width, 48] as const;

/** Stands in for what draws the app's views: holds their tree, and sends events back. */
export function createDrawnScreen() {
  let handler: EventHandler = () => {};
  let shown: readonly View[] = [];
  const told = new Set<number>();
  let focused: View | undefined;

  const views = (from: readonly View[] = shown): View[] =>
    from.flatMap((view) => [view, ...views(view.children)]);
  const send = (view: View, event: string, facts: object = {}) =>
    handler(view.instance, event, { target: view.tag, ...facts });

  /** Screens wait for the size of some views before they draw the rest. */
  function tellSizes() {
    for (const view of views()) {
      if (told.has(view.tag)) continue;
      told.add(view.tag);
      const frame = { x: 0, y: 0, ...WINDOW };
      if (view.name === "RNCSafeAreaProvider") send(view, "topInsetsChange", { frame, insets: INSETS });
      if (view.props["onLayout"]) send(view, "topLayout", { layout: frame });
    }
  }

  const place = {
    measure: (_view: View, answer: Measured) => answer(...PLACE, 0, 0),
    measureInWindow: (_view: View, answer: Measured) => answer(...PLACE),
    measureLayout: (_view: View, _other: View, _failed: () => void, answer: Measured) => answer(...PLACE),
    getBoundingClientRect: () => PLACE,
    setNativeProps: (view: View, props: object) => void Object.assign(view.props, props),
  };
  /** The renderer never changes a view that is shown: it copies it, with other properties or children. */
  const renderer = {
    ...place,
    createNode: (tag: number, name: string, _root: number, props: object, instance: unknown): View => ({
      tag,
      name,
      props: { ...props },
      children: [],
      instance,
    }),
    cloneNode: (view: View): View => ({ ...view }),
    cloneNodeWithNewChildren: (view: View, children: readonly View[] = []): View => ({
      ...view,
      children: [...children],
    }),
    cloneNodeWithNewProps: (view: View, props: object): View => ({
      ...view,
      props: { ...view.props, ...props },
    }),
    cloneNodeWithNewChildrenAndProps(view: View, ...changes: [object] | [readonly View[], object]): View {
      const [children, props] = changes.length === 2 ? changes : [[], changes[0]];
      return { ...view, children: [...children], props: { ...view.props, ...props } };
    },
    appendChild(parent: View, child: View): View {
      parent.children = [...parent.children, child];
      return parent;
    },
    createChildSet: (): View[] => [],
    appendChildToSet: (set: View[], child: View) => void set.push(child),
    completeRoot(_root: number, set: readonly View[]) {
      shown = set;
      setTimeout(tellSizes);
    },
    registerEventHandler: (given: EventHandler) => void (handler = given),
    findShadowNodeByTag_DEPRECATED: (tag: number) => views().find((view) => view.tag === tag),
    setIsJSResponder() {},
    dispatchCommand() {},
    sendAccessibilityEvent(view: View, event: string) {
      if (event === "focus") focused = view;
    },
    unstable_DefaultEventPriority: 32,
    unstable_DiscreteEventPriority: 2,
    unstable_ContinuousEventPriority: 8,
    unstable_IdleEventPriority: 0x10000000,
    unstable_getCurrentEventPriority: () => 32,
  };
  /** The functions that measure a view, for an app that asks by the view's reference. */
  const elements = { ...place, linkRootNode: () => ({}), isConnected: () => true };

  return {
    renderer,
    elements,
    views,
    send,
    /** Where the screen reader was last sent, as it is drawn now. */
    focused: () => views().find(({ tag }) => tag === focused?.tag),
  };
}
