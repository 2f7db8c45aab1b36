/** What a store holds, as a table. Its actions are left out; whoever shows it leaves out the secrets. */
export function StateTable({ state }: { readonly state: object }) {
  const fields = Object.entries(state).filter(([, value]) => typeof value !== 'function');
  return (
    <table>
      <tbody>
        {fields.map(([name, value]) => (
          <tr key={name}>
            <td>{name}</td>
            <td>
              <code>{JSON.stringify(value)}</code>
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
