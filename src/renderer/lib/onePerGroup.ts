/** Makes one thing for each group and keeps it: what it has begun goes on when its screen has gone. */
export function onePerGroup<Thing>(make: (group: string | null) => Thing) {
  const made = new Map<string | null, Thing>();
  return (group: string | null) => {
    const thing = made.get(group) ?? make(group);
    made.set(group, thing);
    return thing;
  };
}
