/**
 * Movement. What follows a finger or may be caught on its way is an `AnimatedValue`; styles follow it without a render:
 *
 *     const open = useAnimatedValue(0)
 *     const panel = useMotionStyle([open], (open) => ({ translate: `0 ${(1 - open) * 100}%` }))
 *     return <div ref={panel} onPointerMove={(event) => open.set(progressOf(event))} />
 *
 *     const closed = await open.springTo(0, { bounce: 0, durationMs: 400, velocity })
 *     if (closed) remove()      // false: caught again by a finger, or the component is gone
 *
 * What opens and closes with a flag is a `useFlagMotion(isOpen, { durationMs })`.
 *
 * What nobody catches is a CSS transition, or `playAnimation()` with keyframes. With reduced motion all of these are at
 * their end at once; nobody needs to ask. A surface with rest states and thresholds between them (open or closed, by
 * gesture or tap) is a `ThresholdMotionController`, made once with `useState`; styles follow it as well. Ready-made lists,
 * sections, entrances and callouts lie in components/. Tests let frames pass with `installTestFrames()`.
 */
export { type Animated, AnimatedValue } from './animated_value.ts'
export * from './curves.ts'
export { onEachFrame } from './frame_loop.ts'
export { PhysicalSpring } from './physical_spring.ts'
export { playAnimation } from './play_animation.ts'
export { PointerVelocity } from './pointer_velocity.ts'
export { reducesMotion, useReducedMotion } from './reduced_motion.ts'
export { type Simulation, TimedSimulation } from './simulation.ts'
export { MotionSimulation } from './spring.ts'
export {
  createTwoStateSpringMotion,
  ThresholdMotionController,
  type ThresholdTransition,
} from './threshold_motion.ts'
export { useAnimatedValue, useWhile } from './use_animated_value.ts'
export { useFlagMotion } from './use_flag_motion.ts'
export { type MotionStyle, useMotionStyle, writeStyle } from './use_motion_style.ts'
