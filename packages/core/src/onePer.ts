/**
 * A getter of the one value that each owner has: an app, a port of the platform, a storage. The value
 * is made when it is first asked for, and goes with its owner.
 */
export function onePer<Owner extends object, Value extends object>(
  make: (owner: Owner) => Value,
): (owner: Owner) => Value {
  const values = new WeakMap<Owner, Value>();
  return (owner) => {
    let value = values.get(owner);
    if (!value) {
      value = make(owner);
      values.set(owner, value);
    }
    return value;
  };
}
